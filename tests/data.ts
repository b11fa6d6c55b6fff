/** The data with which most servers of the tests start, made once for each build and day. Each server gets a copy. */
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { cp, mkdir, rename, rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { inject } from 'vitest'
import { formatDate } from '#model/dates.ts'
import { start } from './server.ts'

const contents = {
  async bare(folder: string) {
    await (await start(folder)).stop()
  },
  async books(folder: string) {
    await cp(await dataFor('bare'), folder, { recursive: true })
    const { address, stop } = await start(folder)
    const env = { ...process.env, SERVER: address }
    await promisify(execFile)(process.execPath, ['scripts/demo.js'], { env })
    await stop()
  },
}

/** Returns the folder with these data. The first test file that needs them makes them, and the others wait. */
export async function dataFor(content: keyof typeof contents): Promise<string> {
  const todaysFolder = `dist/.data/${formatDate(Date.now(), 'YYYY-MM-DD').data}`
  await mkdir(todaysFolder, { recursive: true })
  const folder = `${todaysFolder}/${content}`
  const unfinished = `${folder}-${inject('runId')}`
  while (!existsSync(folder)) {
    const isMine = await mkdir(unfinished).then(
      () => true,
      () => false,
    )
    if (isMine) await make(content, unfinished, folder)
    else await pause(100)
  }
  return folder
}

async function make(content: keyof typeof contents, unfinished: string, folder: string) {
  try {
    await contents[content](unfinished)
    await rename(unfinished, folder)
  } catch (reason) {
    await rm(unfinished, { recursive: true, force: true })
    // a test run that was started at the same time may have made the folder first
    if (!existsSync(folder)) throw reason
  }
}
