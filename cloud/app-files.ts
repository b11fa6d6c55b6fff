/** Sends phones the built app: its page, which contains the settings, and its files. */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance, FastifyReply } from 'fastify'
import { ownPicturesOnly } from '#model/files.ts'
import { keepVersions } from './app-versions.ts'
import { settingsForApp, type Settings } from './settings.ts'

const YEAR = 31_536_000

/** Other sites can't show the app in a frame. It loads pictures only from here and from sites in the settings. */
const guards = ({ avatar, posterBackground }: Settings) => ({
  'content-security-policy': `frame-ancestors 'self'; ${ownPicturesOnly([avatar, posterBackground].flatMap(originOf))}`,
  'x-content-type-options': 'nosniff',
})

const originOf = (address: string) => /^https?:\/\/[\w.:-]+/.exec(address)?.[0] ?? []

export async function serveApp(server: FastifyInstance, folder: string, settings: Settings) {
  const page = withSettings(readFileSync(`${folder}/index.html`, 'utf8'), settings)
  const headers = guards(settings)
  const sendPage = (_request: unknown, reply: FastifyReply) =>
    reply
      .type('text/html; charset=utf-8')
      .headers({ ...headers, 'cache-control': 'no-cache' })
      .send(page)
  server.get('/', sendPage)
  server.get('/index.html', sendPage)
  const serve = (root: string, prefix: string, cache: string) =>
    server.register(fastifyStatic, {
      root: resolve(root),
      prefix,
      index: false,
      preCompressed: true,
      cacheControl: false,
      decorateReply: false,
      setHeaders: (reply) => {
        for (const [name, value] of Object.entries({ ...headers, 'cache-control': cache })) reply.setHeader(name, value)
      },
    })
  // phones keep built files: a changed one gets another name. Pictures and sounds may change under the same name.
  await serve(keepVersions(`${folder}/assets`, settings.dataDir), '/assets/', `public, max-age=${YEAR}, immutable`)
  await serve(folder, '/', 'public, max-age=3600')
}

/** Writes the settings into the page: browsers need no request to know them. */
export function withSettings(page: string, settings: Settings): string {
  const text = JSON.stringify(settingsForApp(settings)).replaceAll('<', '\\u003c')
  return page.replace('</head>', () => `<script type="application/json" id="settings">${text}</script></head>`)
}
