import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
    runId: string
  }
}

/** Runs once before the tests of this folder, and starts a browser for them. `tests/data.ts` needs the run's id. */
export default async function setup(project: TestProject) {
  const browser = await launch()
  project.provide('browser', browser.endpoint)
  project.provide('runId', randomUUID())
  return browser.close
}
