/** Fills new contacts, workers and résumés with samples. Contacts and workers can also get the data of an account. */
import { isMaskedNumber } from '#model/phone.ts'
import type { Doc } from '#model/request.ts'
import { modal } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'

const personSamples = (name: string): Doc => ({
  selfCertify: [{ name: '身份证', certifyNmu: '440300...', address: '广东省...' }],
  resume: [{ starDate: '2018-07', endDate: '2020-06', groupName: '示例公司', positionName: '职员' }],
  skillCertify: [{ name: '毕业证', CertifyNmu: '10001...', dates: '2018-06-30' }],
  payAccount: [{ usName: name, payName: '示例银行', account: '6200...' }],
})

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Fills a new record with samples when the user types the name. Fields that he has filled stay. */
export function fillSamples(event: MainEvent | undefined, fa: PageData, samplesOf: (name: string) => Doc) {
  const [column, , record] = event ?? []
  const name = record?.[fa.tb_options!.columns[0]!.id]
  // don't rename `sampled`: drafts on the users' phones contain this name
  const { sampled: sampledName } = fa.memory
  if (column !== 0 || !name || record._id || name === sampledName) return
  const lastSamples = sampledName && samplesOf(sampledName)
  for (const [field, sample] of Object.entries(samplesOf(name)))
    if (lastSamples ? same(record[field], lastSamples[field]) : !record[field]?.length) record[field] = sample
  fa.memory.sampled = name
}

/** For workers and résumés: the form does not store these samples, unlike those of a contact. */
export function fillPersonSamples(event: MainEvent | undefined, fa: PageData) {
  fillSamples(event, fa, personSamples)
  if (fa.memory.sampled) fa.memory.samples = personSamples(fa.memory.sampled)
}

/** These values of a new account say nothing about its user: he has not chosen them. */
export const defaultProfile = { sex: '0', birthday: '2019-05-10', city: '福建省泉州市' }

const COPIED = ['city', 'sex', 'nickname', 'name', 'birthday', 'telphone', 'address']

/** Copies the account that the user picks into the form, but overwrites nothing that he has typed. */
export function bindAccount([, , record, account]: MainEvent, fa: PageData) {
  const copiedBefore: Doc = fa.memory.bound ?? {}
  const columns = new Map(fa.tb_options!.columns.map((column) => [column.id, column]))
  const emptyOf = (field: string) => columns.get(field)?.defaultVal ?? ''
  const isUntouched = (field: string) =>
    !columns.has(field) || ['', emptyOf(field), copiedBefore[field]].map(String).includes(String(record[field] ?? ''))
  const untouched = COPIED.filter(isUntouched)
  const isChosen = (field: string) => account[field] && account[field] !== (defaultProfile as Doc)[field]
  const copied = untouched.filter((field) => isChosen(field) && !isMaskedNumber(account[field]))
  for (const field of untouched) if (field in copiedBefore) record[field] = emptyOf(field)
  fa.memory.bound = Object.fromEntries(copied.map((field) => [field, account[field]]))
  Object.assign(record, fa.memory.bound)
  tellBound(account)
}

/** Milliseconds until the list of accounts has closed. If the message opened earlier, it would close with the list. */
const LIST_CLOSES = 1000

export function tellBound(account?: Doc) {
  if (account?.nickname)
    later(LIST_CLOSES, () => void modal({ content: `已绑定 ${account.nickname}`, showCancel: false }))
}
