import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
    runId: string
  }
}

/** Runs once before all tests: starts their browser. By the id of the run they share the data that they start with. */
export default async function setup(project: TestProject) {
  const browser = await launch()
  project.provide('browser', browser.endpoint)
  project.provide('runId', randomUUID())
  return browser.close
}
