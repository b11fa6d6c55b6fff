import type { Doc } from '#model/request.ts'
import { sampleName } from '#app/words/firm-names.ts'

/** When the user types the short name of a new customer or supplier, these samples fill the other fields. */
export function sampleFields(nickname: string): Doc {
  const username = sampleName(nickname)
  return {
    username,
    liaisons: [{ name: nickname, position: '主管', sex: '1', telphone: '' }],
    payAccount: [{ account: '', payName: '', usName: username }],
    otherAccount: [{ account: '', payName: '微信', usName: nickname }],
  }
}
