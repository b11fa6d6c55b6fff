/** Numbers that a form shows for a new record. The server names the next free one, and checks it on saving. */
import type { Doc } from '../request.ts'
import { check, idsOf, ownerFilter, titlesInCatalogue, titlesOf } from './record.ts'
import type { CheckedPage, Surroundings, CheckParameters } from './record.ts'
import { failed, passed } from './result.ts'

const { tableArray, fa, myCol } = titlesInCatalogue

export const generators = {
  EngCodeNumber: check({
    cnName: '字母编码',
    remark: '用于生成组织内字母编码如客户/部门/等',
    param: ['codeCnName', 'len', 'zuvEvt', 'tableArray', 'fa', 'myCol'],
    paramCnName: { codeCnName: '转换列名', zuvEvt: '查询串', len: '编码长度', tableArray, fa, myCol },
    fills: 'ifEmpty',
    remadeOnChangeOf: valueUnderTitle,
    async run({ codeCnName, len, zuvEvt, tableArray, fa, myCol }, app) {
      const source = valueUnderTitle({ codeCnName, fa, myCol })
      if (!zuvEvt) return failed('查询串错误', zuvEvt)
      if (!source) return failed('没有指定转换列或值为空', codeCnName)
      const [field = ''] = Object.keys(zuvEvt.datar.matchObj ?? {})
      const request = { field, param: { codeCnName, len }, taken: tableArray }
      // empties the field, which may hold the code of an old name: the server then makes a new code
      return numberFromServer(app, fa, { ...myCol, [field]: '' }, request, '转换字母失败')
    },
  }),

  jobNumber: check({
    cnName: '生成工号',
    remark: '生成内部唯一数字工号，如果有值则不生成',
    param: ['len', 'tableArray', 'ind', 'fa', 'myCol'],
    paramCnName: { len: '编码长度', tableArray, ind: '工号列下标', fa, myCol },
    fills: 'ifEmpty',
    run: ({ tableArray, ind, fa, myCol }, app) =>
      numberFromServer(app, fa, myCol, { field: idsOf(fa)[ind], taken: tableArray }),
  }),

  formCodeNumber: check({
    cnName: '流水单号',
    remark: '生成流水单号出入库单号等',
    param: ['ind', 'fa', 'myCol'],
    paramCnName: { ind: '单号列下标', fa, myCol },
    fills: 'ifEmpty',
    run: ({ ind, fa, myCol }, app) => numberFromServer(app, fa, myCol, { field: idsOf(fa)[ind] }),
  }),

  supplierCodeNumber: check({
    cnName: '客单号',
    remark: '没有客单号 生成客单号',
    param: ['ind', 'fa', 'myCol'],
    paramCnName: { ind: '单号列下标', fa, myCol },
    fills: 'ifEmpty',
    remadeOnChangeOf: ({ myCol }) => myCol?.supplier_fid,
    run: ({ ind, fa, myCol }, app) => numberFromServer(app, fa, myCol, { field: idsOf(fa)[ind] }, '没有客户信息'),
  }),
}

function valueUnderTitle({ codeCnName, fa, myCol }: Pick<CheckParameters, 'codeCnName' | 'fa' | 'myCol'>) {
  return myCol?.[idsOf(fa)[titlesOf(fa).indexOf(codeCnName)] ?? '']
}

interface NumberRequest {
  field?: string
  /** From the column's settings: the column that its codes are made of, and their length. */
  param?: Doc
  /** Numbers of other rows on the form that are not stored yet. */
  taken?: unknown[]
}

async function numberFromServer(
  app: Surroundings,
  fa: CheckedPage,
  record: Doc,
  { field = '', ...request }: NumberRequest,
  messageWithoutSource = '转换失败',
) {
  if (record[field]) return passed('已有数据，取消转换', record[field])
  const withoutLinesAndFiles = Object.fromEntries(
    Object.entries(record).filter(([, value]) => typeof value !== 'object'),
  )
  const { number, isMade: hasSource } = await app.nextNumber({
    ...request,
    ...ownerFilter(fa, app),
    tbname: fa.tbname,
    field,
    record: withoutLinesAndFiles,
  })
  return number ? passed('转换成功', number) : failed(hasSource ? '转换失败' : messageWithoutSource, '')
}
