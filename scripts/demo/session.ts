/** Tests and scripts sign in to a running server as a user, and send it what the app would send. */
import { FILES } from '#model/files.ts'
import type { Datar, Doc, ZsgcData, ZsgcResult } from '#model/request.ts'

export interface Session {
  user: Doc
  token: string
  call<Answer>(name: string, body: object): Promise<Answer>
  /** Asks `ZSGC`, the function that reads and writes records. */
  ask(datar: Datar): Promise<ZsgcData>
  /** Returns the address of the stored picture. */
  upload(name: string, picture: Buffer<ArrayBuffer>): Promise<string>
}

export async function signIn(address: string, username: string, password: string): Promise<Session> {
  const params = { username, password, needPermission: false }
  const { code, msg, token, userInfo } = await call<Doc>(address, 'user-center', { action: 'login', params })
  if (String(code) !== '0') throw new Error(`${username}: ${msg}`)
  return sessionOf(address, token, userInfo)
}

export const sessionOf = (address: string, token: string, user: Doc): Session => ({
  user,
  token,
  call: (name, body) => call(address, name, body, token),
  async ask(datar) {
    const result = await call<ZsgcResult>(address, 'ZSGC', datar, token)
    if (String(result.code) !== '200') throw new Error(`${datar.tbname}: ${result.msg}`)
    return result.data ?? {}
  },
  async upload(name, picture) {
    const { path } = await post<{ path: string }>(`${address}${FILES}?name=${name}`, 'image/png', picture, token)
    return path
  },
})

const call = <Answer>(address: string, name: string, body: object, token = '') =>
  post<Answer>(`${address}/fn/${name}`, 'application/json', JSON.stringify(body), token)

async function post<Answer>(url: string, type: string, body: BodyInit, token: string): Promise<Answer> {
  const headers = { 'content-type': type, ...(token && { authorization: `Bearer ${token}` }) }
  const reportNoServer = () => {
    throw new Error(`No server answers at ${new URL(url).origin}: start it with "npm start", or name one in SERVER.`)
  }
  const reply = await fetch(url, { method: 'POST', headers, body }).catch(reportNoServer)
  // a server that ends may break off its answer
  const answer = await reply.json().catch(reply.ok ? reportNoServer : () => ({}))
  if (!reply.ok) throw new Error(`${new URL(url).pathname}: ${answer.msg || reply.status}`)
  return answer
}
