import type { Doc } from '#model/request.ts'

/** One row in each list of a new member of staff, to show what belongs there. */
export const sampleLists = (name: string): Doc => ({
  selfCertify: [{ name: '身份证', certifyNmu: '440300...', address: '广东省...' }],
  resume: [{ starDate: '2018-07', endDate: '2020-06', groupName: '示例公司', positionName: '职员' }],
  skillCertify: [{ name: '毕业证', CertifyNmu: '10001...', dates: '2018-06-30' }],
  payAccount: [{ usName: name, payName: '示例银行', account: '6200...' }],
})
