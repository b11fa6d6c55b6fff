/*
 * Runs the `configureServer` hook of `devServer` with a fake Vite server and fake server modules,
 * then sends two socket upgrades. Opening the database fails for the first, which must lose its
 * socket, and works for the second, which must reach the started server.
 */
import { EventEmitter } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import { devServer } from './dev-server.ts'

afterEach(() => vi.unstubAllEnvs())

test('the development server lives on when the database can not be opened, and opens it for the next request', async () => {
  // Vitest sets this variable itself, and the hook returns at once while it has any text.
  vi.stubEnv('VITEST', '')
  const openBooks = vi.fn().mockRejectedValueOnce(new Error('the folder is in use')).mockResolvedValue({})
  const back = { ready: async () => {}, server: new EventEmitter() }
  const modules: Record<string, object> = {
    '/cloud/settings.ts': { readSettings: () => ({}) },
    '/cloud/start/books.ts': { openBooks },
    '/cloud/start/index.ts': { prepare: async () => {} },
    '/cloud/server.ts': { createServer: async () => back },
  }
  const vite = {
    config: { logger: { error: () => {} } },
    environments: { ssr: { runner: { import: async (file: string) => modules[file] } } },
    httpServer: new EventEmitter(),
    middlewares: { use: () => {} },
  }
  const configure = devServer().configureServer as (server: unknown) => void
  configure(vite)
  const [first, second] = [{ destroy: vi.fn() }, { destroy: vi.fn() }]
  vite.httpServer.emit('upgrade', { url: '/socket' }, first)
  // The failed start is forgotten before the socket is destroyed, so the second upgrade surely
  // begins a new start.
  await vi.waitFor(() => expect(first.destroy).toHaveBeenCalled())

  const connected = vi.fn()
  back.server.on('upgrade', connected)
  vite.httpServer.emit('upgrade', { url: '/socket' }, second)
  await vi.waitFor(() => expect(connected).toHaveBeenCalled())
})
