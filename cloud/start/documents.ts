/** Documents for all users, such as the app's routes. No request changes them: each start writes them from the code. */
import pageFiles from 'virtual:page-files'
import { buildRoutes } from '#app/common/route/build.ts'
import { isFirstOfItsTable, places, tableAt } from '#app/tables.ts'
import { checkCatalogue } from '#model/check/index.ts'
import { now } from '#model/clock.ts'
import { identityRegions } from '#model/identityRegions.ts'
import { ALL_COMPANIES, type Doc } from '#model/request.ts'
import { insert, remove, type Database } from '#cloud/store/index.ts'

export async function replaceSharedDocuments(tx: Database) {
  await replaceAll(tx, 'T_config', [
    sharedDocument('routs', buildRoutes(pageFiles, tableAt)),
    sharedDocument('checkFuns', checkCatalogue),
  ])
  await replaceAll(tx, 'TableRemark', tableNames())
  await replaceAll(tx, 'T_native', identityRegions())
}

const sharedDocument = (name: string, content: unknown[]): Doc => ({
  _id: name,
  name,
  gid: ALL_COMPANIES,
  content,
  up_time: now(),
})

/** The Chinese names of tables and columns, for programs that don't come with `app/tables.ts`. */
const tableNames = (): Doc[] =>
  places
    .filter((place) => place.data.tb_options?.columns.length && isFirstOfItsTable(place))
    .map(({ data: { tbname, tb_options } }) => ({
      _id: tbname,
      cnTableName: tb_options!.tbname,
      CnColName: tb_options!.columns.map(({ title }) => title),
      colName: tb_options!.columns.map(({ id }) => id),
    }))

async function replaceAll(tx: Database, tbname: string, documents: Doc[]) {
  await remove(tx, tbname, { _id: { $ne: '' } })
  await insert(tx, tbname, documents)
}
