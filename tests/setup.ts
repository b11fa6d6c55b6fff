import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
    run: string
  }
}

/** Runs once before all tests: starts their browser, and tells them its address and an id of this run. */
export default async function setup(project: TestProject) {
  const browser = await launch()
  project.provide('browser', browser.endpoint)
  project.provide('run', randomUUID())
  return browser.close
}
