/** One browser for all tests; each file has a server of its own. */
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
  }
}

export default async function setup(project: TestProject) {
  const browser = await launch()
  project.provide('browser', browser.endpoint)
  return browser.close
}
