/** Writes records into an embedded folder until it is killed, and prints each id once its record is stored. */
import { ensureCollections, insert, openDatabase } from './index.ts'

const db = await openDatabase({ dataDir: process.env.WRITER_FOLDER })
await ensureCollections(db, ['T_structure'])
for (;;) process.stdout.write(`${(await insert(db, 'T_structure', [{ name: '部门' }])).ids[0]}\n`)
