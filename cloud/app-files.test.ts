/*
 * Serves a tiny built app from a temporary folder and checks the protective headers on its
 * answers. Requests go in through `inject`, so no port is opened.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fastify from 'fastify'
import { afterAll, expect, test } from 'vitest'
import { serveApp } from './app-files.ts'
import { readSettings } from './settings.ts'

const folder = mkdtempSync(join(tmpdir(), 'app-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('no other site shows the app in a frame, and the app loads pictures only from its server and from sites in the settings', async () => {
  // `serveApp` reads the page and lists `assets` while it starts, so both must exist before the
  // call.
  mkdirSync(join(folder, 'assets'))
  for (const file of ['index.html', 'poster.jpg']) writeFileSync(join(folder, file), '<head></head>')
  const server = fastify()
  await serveApp(
    server,
    folder,
    readSettings({ DATA_DIR: join(folder, 'data'), AVATAR: 'https://pictures.example/new.png' }),
  )
  for (const url of ['/', '/index.html', '/poster.jpg'])
    expect((await server.inject(url)).headers).toMatchObject({
      'content-security-policy': expect.stringMatching(
        /^frame-ancestors 'self'; img-src 'self' data: blob: https:\/\/pictures.example; media-src /,
      ),
      'x-content-type-options': 'nosniff',
    })
})
