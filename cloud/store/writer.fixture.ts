/** A test runs this as a process of its own, and kills it: it stores records without end, and prints their ids. */
import { ensureCollections, insert, openDatabase } from './index.ts'

const db = await openDatabase({ dataDir: process.env.WRITER_FOLDER })
await ensureCollections(db, ['T_structure'])
for (;;) process.stdout.write(`${(await insert(db, 'T_structure', [{ name: '部门' }])).ids[0]}\n`)
