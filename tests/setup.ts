/** One server with a data folder of its own, and one browser, for all browser tests. */
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'
import { dataFolder, startServer } from './server.ts'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
    browser: string
  }
}

export default async function setup(project: TestProject) {
  const data = dataFolder()
  const [server, browser] = await Promise.all([startServer(data.folder), launch()])
  project.provide('address', server.address)
  project.provide('browser', browser.endpoint)
  return async () => {
    await browser.close()
    await server.stop()
    data.remove()
  }
}
