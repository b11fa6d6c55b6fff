import type { Doc } from '#model/request.ts'

/** One row for each list of a resume, to show what goes in; the account belongs to the person by default. */
const examples = (name: string): Record<string, Doc[]> => ({
  selfCertify: [{ name: '身份证', certifyNmu: '3301...', address: '浙江省杭州市...' }],
  resume: [{ starDate: '2019-03', endDate: '2022-06', groupName: '某某公司', positionName: '主管' }],
  skillCertify: [{ name: '毕业证', CertifyNmu: '1033...', dates: '2018-06-30' }],
  payAccount: [{ payName: '建设银行', usName: name, account: '6217...' }],
})

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Puts the examples into a new resume's lists, and brings them up to date when the name changes. What the person has
 * entered stays. `shown` is the name that the lists' present examples were made for.
 */
export function fillExamples(record: Doc, shown = '') {
  const before = examples(shown)
  for (const [list, rows] of Object.entries(examples(record.name)))
    if (!record[list]?.length || same(record[list], before[list])) record[list] = rows
}
