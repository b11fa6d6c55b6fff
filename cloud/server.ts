/** The web server: callable functions under `/fn/`, and the routes of uploads and messages. */
import type { Readable } from 'node:stream'
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify'
import { FILES } from '#model/files.ts'
import { Callers } from '#cloud/account/callers.ts'
import { tokenOf, type CloudFunction, type ServerPart } from './call.ts'
import { limitAndFinishAnswers } from './open-answers.ts'
import { serveHealth } from './health.ts'
import { RequestLimits, LONGEST_WAIT, LARGEST_REQUEST } from './limits/requests.ts'
import { clientOf, networkOf } from './limits/client.ts'
import { readJson } from './json.ts'
import { logError } from './log.ts'
import { requestInUrl } from './url-request.ts'
import { settingsForApp, type Settings } from './settings.ts'
import { Refusal, type Database } from './store/index.ts'

const functions = import.meta.glob<CloudFunction>(['./functions/*.ts', '!./functions/*.test.ts'], {
  eager: true,
  import: 'default',
})

const parts = import.meta.glob<ServerPart>(['./files/index.ts', './message/index.ts'], {
  eager: true,
  import: 'default',
})

export async function createServer(db: Database, settings: Settings): Promise<FastifyInstance> {
  const callers = new Callers(db, settings)
  const context = { db, settings, callers }
  const limits = new RequestLimits(db)
  const server = fastify({
    // the last address in `x-forwarded-for` comes from our own proxy; visitors can make up the others
    trustProxy: settings.trustProxy && ((_address: string, hop: number) => hop === 0),
    bodyLimit: LARGEST_REQUEST,
    // longer than any answer takes: a phone that is silent for so long has gone
    connectionTimeout: 3 * LONGEST_WAIT,
    forceCloseConnections: true,
    return503OnClosing: false,
  })
  limitAndFinishAnswers(server)
  letAppsIn(server, settings)
  // uploads are written to the disk as they arrive, and have limits of their own
  server.addHook('preParsing', async (request, reply, body) =>
    request.routeOptions.url === FILES
      ? body
      : limits.receive(request, reply, body as Readable, () => callers.byToken(tokenOf(request))),
  )
  server.removeContentTypeParser('application/json')
  server.addContentTypeParser('application/json', { parseAs: 'string' }, async (_: FastifyRequest, json: string) =>
    readJson(json),
  )
  const stopListening = await callers.listen()
  server.addHook('onClose', stopListening)
  server.setErrorHandler<Error & { status?: number; statusCode?: number }>((error, request, reply) => {
    const status = error instanceof Refusal ? error.status : (error.statusCode ?? 500)
    // a user who closes the app in the middle of a request is no error
    if (status >= 500 && !(error instanceof Refusal) && !reply.raw.destroyed)
      logError(`${request.method} ${request.url}`, error)
    const message = status === 413 ? '内容过长' : status < 500 ? '请求有误' : '服务器出错，请稍后再试'
    if (!(error instanceof Refusal)) return reply.code(status).send({ code: status, msg: message })
    return reply.code(status).send({ code: status, msg: error.message, agree: error.agree })
  })
  const answer = async (
    request: FastifyRequest,
    reply: FastifyReply,
    name: string,
    content: unknown = request.body,
  ) => {
    const cloudFunction = functions[`./functions/${name}.ts`]
    if (!cloudFunction) throw new Refusal(`没有云函数：${name}`, 404)
    const token = tokenOf(request)
    const body = content && typeof content === 'object' ? (content as Record<string, any>) : {}
    const me = { ...(await callers.byToken(token)), share: shareOf(request) }
    const [address, network] = [request.ip, networkOf(request.ip)]
    return limits.answer(clientOf(me, address, name), reply, (endTurn) =>
      cloudFunction({ ...context, body, token, me, address, network, endTurn }),
    )
  }
  server.post<{ Params: { name: string } }>('/fn/:name', (request, reply) =>
    answer(request, reply, request.params.name),
  )
  // Programs outside the app read records at `/http/get_label`, and write them at `/http/VB`. Without a query the first
  // address returns values that the app's spreadsheets suggest to the user.
  server.get('/http/get_label', async (request, reply) =>
    Object.keys(request.query as object).length
      ? answer(request, reply, 'ZSGC', requestInUrl(request.query as Record<string, unknown>))
      : { data: settings.labels },
  )
  server.post('/http/VB', (request, reply) => answer(request, reply, 'ZSGC'))
  server.get('/settings', () => settingsForApp(settings))
  serveHealth(server, db, settings)
  for (const part of Object.values(parts)) await part(server, context)
  return server
}

/** Apps for Android and iOS call from an origin of their own: they can read answers only if the server allows it. */
function letAppsIn(server: FastifyInstance, { appOrigins }: Settings) {
  server.addHook('onRequest', async (request, reply) => {
    const { origin = '' } = request.headers
    // The app can draw a picture on a canvas only if the picture came with the permission below. If a page has already
    // shown the picture, the browser's copy lacks this permission. `Origin` in `vary` makes the browser load the
    // picture again for the canvas. The files in `/assets/` are no pictures, so the browser need not load them again.
    reply.header('vary', request.url.startsWith('/assets/') ? 'Accept-Encoding' : 'Origin, Accept-Encoding')
    if (!appOrigins.includes(origin)) return
    reply.header('access-control-allow-origin', origin)
    if (request.method !== 'OPTIONS') return
    const allowed = {
      'access-control-allow-headers': 'authorization, content-type, x-share',
      'access-control-max-age': 86_400,
    }
    return reply.headers(allowed).code(204).send()
  })
}

const shareOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  /^[\w-]{1,100}$/.exec(String(headers['x-share'] ?? ''))?.[0]
