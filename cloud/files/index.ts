/** Signed-in users store files. A file is open to all who know its address, which can't be guessed. */
import { mkdirSync } from 'node:fs'
import { resolve } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { FILE_LIMIT, FILES, isTooLarge, MB } from '#model/files.ts'
import { tokenOf, type Context, type ServerPart } from '#cloud/call.ts'
import { clientOf } from '#cloud/limits/client.ts'
import { endSlowRequest } from '#cloud/limits/slow-requests.ts'
import { Turns } from '#cloud/limits/turns.ts'
import { refuseOnFullDisk } from '#cloud/limits/daily-writes.ts'
import { Refusal } from '#cloud/store/index.ts'
import { headersOf } from './headers.ts'
import { storeFile } from './store-file.ts'
import { giveSpaceBack, takeSpace } from './space.ts'

/** On a weak line a large file may take an hour. A phone that sends next to nothing for a minute has lost its line. */
const PACE = { every: 60_000, least: 10_000, longest: 3600_000 }

/** Each file has a folder of its own, whose bytes count, too: a million empty files would fill a disk. */
const BYTES_OF_FOLDER = 8192

const files: ServerPart = (server, context) => {
  const { settings } = context
  const folder = resolve(settings.dataDir, 'files')
  mkdirSync(folder, { recursive: true })
  // Node.js ends every request after this time. Only uploads get so much time: all other requests have shorter limits.
  server.server.requestTimeout = PACE.longest
  void server.register(async (part) => {
    uploads(part, folder, context)
    await part.register(fastifyStatic, {
      root: folder,
      prefix: FILES,
      index: false,
      decorateReply: false,
      contentType: false,
      cacheControl: false,
      setHeaders: (reply, path) => {
        for (const [name, value] of Object.entries(headersOf(path))) reply.setHeader(name, value)
      },
    })
  })
}

export default files

function uploads(part: FastifyInstance, folder: string, { db, settings, callers }: Context) {
  const { demo, fileSpace, demoFileSpace } = settings
  // the web server must not read the files into memory: they go to the disk as they arrive
  part.removeAllContentTypeParsers()
  part.addContentTypeParser('*', (_request, _bytes, done) => done(null))
  const turns = new Turns({ each: 4, all: 200 })
  const runningUploads = new Set<Promise<unknown>>()
  // an upload that is broken off gives its space back: the database must stay open until then
  part.addHook('onClose', () => Promise.allSettled(runningUploads).then(() => {}))
  part.post<{ Querystring: { name?: unknown } }>(FILES, async (request, reply) => {
    const me = await callers.byToken(tokenOf(request))
    if (!me.uid) throw new Refusal('请先登陆！', 401)
    const endTurn = await turns.take(clientOf(me, request.ip).who)
    if (reply.raw.destroyed) return endTurn()
    const upload = store(request, me.uid)
    runningUploads.add(upload)
    try {
      return await upload
    } finally {
      runningUploads.delete(upload)
      endTurn()
    }
  })

  async function store(request: FastifyRequest<{ Querystring: { name?: unknown } }>, uid: string) {
    // a file of unknown length counts as the longest that is allowed
    const announcedBytes = Number(request.headers['content-length'] ?? FILE_LIMIT * MB - 1)
    if (isTooLarge(announcedBytes)) throw new Refusal(`超过 ${FILE_LIMIT} MB限制`, 413)
    refuseOnFullDisk(settings)
    const takenBytes = announcedBytes + BYTES_OF_FOLDER
    await takeSpace(db, uid, takenBytes, (uid === demo.id ? demoFileSpace : fileSpace) * MB)
    const { raw } = request
    endSlowRequest(raw, PACE)
    let size = 0
    try {
      const kept = await storeFile(raw, folder, String(request.query.name ?? ''))
      size = kept.size + BYTES_OF_FOLDER
      return { path: FILES + kept.place }
    } finally {
      if (size !== takenBytes) await giveSpaceBack(db, uid, takenBytes - size)
    }
  }
}
