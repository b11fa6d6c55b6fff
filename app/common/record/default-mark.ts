import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownerOf } from '#app/common/data/owner.ts'
import { call } from '#app/kit/cloud.ts'

/** After a save: if the record is marked as the default, `MoRen` takes the mark from all other records of its owner. */
export async function radioDefault(fa: PageData, record: Doc): Promise<unknown> {
  const marks = fa.tb_options!.columns.filter(({ id, type }) => type === 'radio' && String(record[id]) === '1')
  if (!marks.length) return { success: true, result: { code: 0, data: '', msg: '非 radio  无需设置默认' } }
  return call('ZSGC', {
    tbname: fa.tbname,
    M_action: 'MoRen',
    matchObj: { _id: record._id, ...ownerOf(fa) },
    contentObj: Object.fromEntries(marks.map(({ id }) => [id, 0])),
  })
}
