/** Writes without end into an embedded folder and says each id once its record is stored, until it is killed. */
import { ensureCollections, insert, openDatabase } from './index.ts'

const db = await openDatabase({ dataDir: process.env.WRITER_FOLDER })
await ensureCollections(db, ['T_structure'])
for (;;) process.stdout.write(`${(await insert(db, 'T_structure', [{ name: '部门' }])).ids[0]}\n`)
