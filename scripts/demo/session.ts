/** A person signed in at a running server, who asks it the way the app does. */
import type { Datar, Doc, ZsgcData, ZsgcResult } from '#model/request.ts'

export interface Session {
  user: Doc
  /** Calls a function of the back end. */
  call<Answer>(name: string, body: object): Promise<Answer>
  /** Asks the data function. */
  ask(datar: Datar): Promise<ZsgcData>
}

export async function signIn(address: string, username: string, password: string): Promise<Session> {
  const params = { username, password, needPermission: false }
  const { code, msg, token, userInfo } = await call<Doc>(address, 'user-center', { action: 'login', params })
  if (String(code) !== '0') throw new Error(`${username}: ${msg}`)
  return {
    user: userInfo,
    call: (name, body) => call(address, name, body, token),
    async ask(datar) {
      const result = await call<ZsgcResult>(address, 'ZSGC', datar, token)
      if (String(result.code) !== '200') throw new Error(`${datar.tbname}: ${result.msg}`)
      return result.data ?? {}
    },
  }
}

async function call<Answer>(address: string, name: string, body: object, token = ''): Promise<Answer> {
  const reply = await fetch(`${address}/fn/${name}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  }).catch(() => {
    throw new Error(`No server answers at ${address}: start it with "npm start", or name another one in SERVER.`)
  })
  const answer = await reply.json().catch(() => ({}))
  if (!reply.ok) throw new Error(`${name}: ${answer.msg || reply.status}`)
  return answer
}
