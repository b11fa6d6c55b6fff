/** Sends requests to the server as a phone does. Plain JavaScript, since repeat-request.js runs without Vite. */
import { once } from 'node:events'
import { Agent, request } from 'node:http'
import { text } from 'node:stream/consumers'

/**
 * Keeps sockets open for later requests, up to 256 at once to one server; requests beyond that
 * queue in the agent.
 */
const agent = new Agent({ keepAlive: true, maxSockets: 256 })

/**
 * The user's own fields are spread last, so they override the defaults before them. It resolves
 * once the headers are in, with the body still unread.
 */
function open({ token, ...server }, name, body) {
  const headers = { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) }
  return new Promise((resolve, reject) => {
    request({ agent, path: `/fn/${name}`, method: 'POST', headers, ...server }, resolve)
      .on('error', reject)
      .end(typeof body === 'string' ? body : JSON.stringify(body))
  })
}

export async function send(user, name, body) {
  const reply = await open(user, name, body)
  // An unread body never emits `end` and keeps its socket busy.
  await once(reply.resume(), 'end')
  return reply.statusCode
}

export async function ask(user, name, body) {
  const reply = await open(user, name, body)
  const answer = await text(reply)
  if (reply.statusCode !== 200) throw new Error(`${name}: ${answer}`)
  return JSON.parse(answer)
}
