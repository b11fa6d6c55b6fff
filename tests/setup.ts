import { randomUUID } from 'node:crypto'
import type { TestProject } from 'vitest/node'
import { launch } from './browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
    run: string
  }
}

export default async function setup(project: TestProject) {
  const browser = await launch()
  project.provide('browser', browser.endpoint)
  project.provide('run', randomUUID())
  return browser.close
}
