/*
 * Hands the server's settings to `moveBooks`, with the console for messages.
 */
import { readSettings } from '#cloud/settings.ts'
import { moveBooks } from '#cloud/start/books.ts'

await moveBooks(readSettings(), console.log)
