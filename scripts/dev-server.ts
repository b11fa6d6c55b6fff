/** In development one process runs Vite, which serves the app, and our own server, which answers the app's requests. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { FastifyInstance } from 'fastify'
import type { Plugin, RunnableDevEnvironment, ViteDevServer } from 'vite'

const OURS = /^\/(fn|files|http)\// // other programs ask for data by "/http/"

/** The database stays open when a change reloads the server's modules. */
const globals = globalThis as { developmentDatabase?: Promise<any> }

export function devServer(): Plugin {
  // The one start that all requests share, whether it is still running or done. While it is
  // undefined, the next request begins a new one.
  let server: Promise<FastifyInstance> | undefined

  async function start(vite: ViteDevServer): Promise<FastifyInstance> {
    const load = (file: string) => (vite.environments.ssr as RunnableDevEnvironment).runner.import(file)
    const settings = (await load('/cloud/settings.ts')).readSettings()
    const { openBooks } = await load('/cloud/start/books.ts')
    // Keeps the promise and not the database, so that starts at the same time wait for one
    // opening. A failure clears it before it is passed on; otherwise every later start would get
    // the same old error.
    const db = await (globals.developmentDatabase ??= openBooks(settings).catch((error: unknown) => {
      globals.developmentDatabase = undefined
      throw error
    }))
    await (await load('/cloud/start/index.ts')).prepare(db, settings)
    const ours = await (await load('/cloud/server.ts')).createServer(db, settings)
    await ours.ready()
    return ours
  }

  const currentServer = (vite: ViteDevServer) => {
    server ??= start(vite)
    // Only logs and forgets the failure. Callers get `server` itself, not the result of this
    // `catch`, so they still see the error and can answer their own request.
    server.catch((error) => {
      vite.config.logger.error(error.stack ?? String(error))
      server = undefined
    })
    return server
  }

  return {
    name: 'dev-server',
    apply: 'serve',
    configureServer(vite) {
      if (process.env.VITEST) return
      vite.middlewares.use((request: IncomingMessage, response: ServerResponse, next) => {
        if (!OURS.test(request.url ?? '')) return next()
        currentServer(vite).then((ours) => ours.routing(request, response), next)
      })
      // Vite's own socket for hot reloading comes through the same HTTP server, so upgrades with
      // other addresses are left alone here.
      vite.httpServer?.on('upgrade', (request, socket, head) => {
        if (request.url?.startsWith('/socket'))
          currentServer(vite).then(
            (ours) => ours.server.emit('upgrade', request, socket, head),
            () => socket.destroy(),
          )
      })
      vite.httpServer?.on('close', async () => (await globals.developmentDatabase)?.close())
    },
    async transformIndexHtml(page, { server: vite }) {
      if (!vite) return page
      const load = (file: string) => (vite.environments.ssr as RunnableDevEnvironment).runner.import(file)
      const [{ withSettings }, { readSettings }] = [await load('/cloud/app-files.ts'), await load('/cloud/settings.ts')]
      return withSettings(page, readSettings())
    },
    // Forgets the server after a change in `cloud`, `model` or a `data.ts`, and the next request
    // starts one from the new modules. Vite calls this for each environment, so the check for
    // `ssr` prevents a second restart. `server` is cleared before the old one closes, so that no
    // new request reaches a closing server.
    hotUpdate({ file }) {
      if (this.environment.name !== 'ssr' || !/\/(cloud|model)\/|\/data\.ts$/.test(file)) return
      const old = server
      server = undefined
      void old?.then((ours) => ours.close()).catch(() => {})
    },
  }
}
