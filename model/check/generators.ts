/** Codes and numbers for new records, as the form shows them; who stores a record makes sure that nobody has them. */
import { now } from '../clock.ts'
import { codeLists, documentNumbers, firstFree, jobNumberOf, partnerNumbers, staffNumbers } from '../numbers.ts'
import type { NumberGenerator } from '../numbers.ts'
import { initialsOf, loadPinyin } from '../pinyin.ts'
import type { Datar, Doc } from '../request.ts'
import { check, idsOf, owner, titlesOf } from './record.ts'
import type { Check, CheckedPage, Surroundings, Vocabulary } from './record.ts'
import { failed, passed } from './result.ts'

const fa = '主表配置数据'
const myCol = '主数据'
const tableArray = '表内数组'

const hasNumber = (value: unknown) => passed('已有数据，取消转换', value)

export const generators = {
  EngCodeNumber: check({
    cnName: '字母编码',
    remark: '用于生成组织内字母编码如客户/部门/等',
    param: ['codeCnName', 'len', 'zuvEvt', 'tableArray', 'fa', 'myCol'],
    paramCnName: { codeCnName: '转换列名', zuvEvt: '查询串', len: '编码长度', tableArray, fa, myCol },
    fills: 'once',
    madeOf: namedBy,
    async run({ codeCnName, len, zuvEvt, tableArray, fa, myCol }, { zuvData }) {
      const source = namedBy({ codeCnName, fa, myCol })
      if (!zuvEvt) return failed('查询串错误', zuvEvt)
      if (!source) return failed('没有指定转换列或值为空', codeCnName)
      await loadPinyin()
      const initials = initialsOf(source)
      if (!initials) return failed('转换字母失败', source)

      const { datar } = zuvEvt
      const [field = ''] = Object.keys(datar.matchObj ?? {})
      const find = async (wanted: unknown): Promise<Doc[]> => {
        const matchObj = { ...datar.matchObj, [field]: wanted }
        const projectObj = { ...datar.projectObj, [field]: 1 }
        return (await zuvData({ ...zuvEvt, datar: { ...datar, matchObj, projectObj, pageSize: 500 } })) || []
      }
      const taken = new Set<unknown>(tableArray)
      for (const codes of codeLists(initials, Number(len) || String(source).length)) {
        // most names are the first with their initials
        const [plain = '', ...others] = codes
        if (!taken.has(plain) && !(await find(plain)).length) return passed('转换成功', plain)
        const free = others.filter((code) => !taken.has(code))
        const found = new Set(free.length ? (await find({ $in: free })).map((row) => row[field]) : [])
        const code = free.find((one) => !found.has(one))
        if (code) return passed('转换成功', code)
      }
      return failed('转换失败', source)
    },
  }),

  jobNumber: check({
    cnName: '生成工号',
    remark: '生成内部唯一数字工号，如果有值则不生成',
    param: ['len', 'tableArray', 'ind', 'fa', 'myCol'],
    paramCnName: { len: '编码长度', tableArray, ind: '工号列下标', fa, myCol },
    fills: 'once',
    async run({ len, ind, fa, myCol }, app) {
      const field = idsOf(fa)[ind]!
      if (myCol[field]) return hasNumber(myCol[field])
      if (!app.da.gid) return failed('转换失败', '')
      const colleagues = await rows(app, 'jobNumber', {
        tbname: fa.tbname,
        matchObj: owner(fa, app),
        projectObj: { [field]: 1, _id: 0 },
        M_action: 'ChaXun',
        page: 1,
        pageSize: 10_000,
      })
      const taken = new Set(colleagues.map((row) => jobNumberOf({ jobNum: row[field] })))
      return passed('转换成功', await firstFree(staffNumbers(len), (number) => taken.has(number)))
    },
  }),

  formCodeNumber: check({
    cnName: '流水单号',
    remark: '生成流水单号出入库单号等',
    param: ['ind', 'fa', 'myCol'],
    paramCnName: { ind: '单号列下标', fa, myCol },
    fills: 'once',
    async run({ ind, fa, myCol }, app) {
      const field = idsOf(fa)[ind]!
      if (myCol[field]) return hasNumber(myCol[field])
      const table = fa.tb_options?.tbname ?? ''
      const initials = app.initials[table] ?? (await loadPinyin().then(() => initialsOf(table)))
      if (!initials) return failed('转换失败', table)
      const [newest] = await rows(app, 'formCodeNumber', {
        tbname: fa.tbname,
        matchObj: { register_date: { $ne: '' }, [field]: { $ne: '' }, ...owner(fa, app) },
        projectObj: { [field]: 1, register_date: 1 },
        M_action: 'Max',
      })
      if (newest && !newest[field]) return failed('转换失败', table)
      return passed('转换成功', first(documentNumbers(initials, newest?.[field], now())))
    },
  }),

  supplierCodeNumber: check({
    cnName: '客单号',
    remark: '没有客单号 生成客单号',
    param: ['ind', 'fa', 'myCol'],
    paramCnName: { ind: '单号列下标', fa, myCol },
    fills: 'once',
    madeOf: ({ myCol }) => myCol?.supplier_fid,
    async run({ ind, fa, myCol }, app) {
      if (!fa || !ind) return failed('传入值错误')
      const field = idsOf(fa)[ind]!
      if (myCol[field]) return hasNumber(myCol[field])
      const partner = await partnerOf(myCol, fa, app)
      if (!partner?.groupCode) return failed('没有客户信息', partner)
      const { total = 0 } = await app.zuvData(
        {
          datar: {
            tbname: fa.tbname,
            matchObj: { ...owner(fa, app), supplier_fid: partner._id },
            M_action: 'ChaXunCount',
          },
        },
        'supplierCodeNumber',
      )
      // after a deletion there are fewer records than numbers given
      const next = partnerNumbers(partner.groupCode, total)
      const numbers = Array.from({ length: 20 }, () => first(next))
      const taken = await rows(app, 'supplierCodeNumber', {
        tbname: fa.tbname,
        matchObj: { ...owner(fa, app), [field]: { $in: numbers } },
        projectObj: { [field]: 1 },
        M_action: 'ChaXun',
        page: 1,
        pageSize: 500,
      })
      return passed(
        '转换成功',
        numbers.find((number) => !taken.some((record) => record[field] === number)),
      )
    },
  }),
} satisfies Record<NumberGenerator, Check>

/** The value of the column with this title. */
function namedBy({ codeCnName, fa, myCol }: Pick<Vocabulary, 'codeCnName' | 'fa' | 'myCol'>) {
  return myCol?.[idsOf(fa)[titlesOf(fa).indexOf(codeCnName)] ?? '']
}

/** The customer or supplier whom the record names, even when another was looked up last. */
async function partnerOf(record: Doc, page: CheckedPage, app: Surroundings): Promise<Doc | undefined> {
  const { supplierInfo } = app.da
  if (!record.supplier_fid) return undefined
  if (supplierInfo?.groupCode && supplierInfo._id === record.supplier_fid) return supplierInfo
  const found = await rows(app, 'supplier', {
    tbname: 'T_groupBook',
    matchObj: { ...owner(page, app), _id: record.supplier_fid },
    projectObj: { p_ids: 0 },
    M_action: 'ChaXun',
    page: 1,
    pageSize: 20,
  })
  if (found.length === 1) app.da.supplierInfo = found[0]!
  return found[0]
}

const rows = async (app: Surroundings, label: string, datar: Datar): Promise<Doc[]> =>
  (await app.zuvData({ datar, isLoad: 'loading', list: [] }, label)) || []

const first = (numbers: Iterator<string, never>) => numbers.next().value
