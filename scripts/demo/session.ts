/** A person signed in at a running server, who asks it the way the app does. */
import type { Datar, Doc, ZsgcData, ZsgcResult } from '#model/request.ts'

export interface Session {
  user: Doc
  ask(datar: Datar): Promise<ZsgcData>
}

async function call(address: string, name: string, body: unknown, token = '') {
  const reply = await fetch(`${address}/fn/${name}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  }).catch(() => {
    throw new Error(`No server answers at ${address}: start it with "npm start", or name another one in SERVER.`)
  })
  const answer = await reply.json().catch(() => ({}))
  if (!reply.ok) throw new Error(answer.msg || answer.message || `${name}: ${reply.status}`)
  return answer
}

export async function signIn(address: string, username: string, password: string): Promise<Session> {
  const params = { username, password, needPermission: false }
  const { code, msg, token, userInfo } = await call(address, 'user-center', { action: 'login', params })
  if (String(code) !== '0') throw new Error(`${username}: ${msg}`)
  return {
    user: userInfo,
    async ask(datar) {
      const result: ZsgcResult = await call(address, 'ZSGC', datar, token)
      if (String(result.code) !== '200') throw new Error(`${datar.tbname}: ${result.msg}`)
      return result.data ?? {}
    },
  }
}
