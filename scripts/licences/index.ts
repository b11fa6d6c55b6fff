/**
 * Puts the licences of all packages that are part of the built app beside it, in one file that the legal texts link. The
 * mp3 encoder's licence also wants it to be exchangeable: it lies in a file of its own.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { LICENCES } from '../../model/licences.ts'

/** The build draws icons from it, though no module of the app imports it. */
const DRAWN_FROM = ['@tabler/icons']

const PACKAGE = /^.*\/node_modules\/((?:@[^/]+\/)?[^/]+)\//

const used = new Set(DRAWN_FROM)

/** A plugin of its own, since workers are built separately, and before the app. */
export const noteLicences = (): Plugin => ({
  name: 'note-licences',
  apply: 'build',
  transform(_code, id) {
    const name = PACKAGE.exec(id)?.[1]
    if (name && this.environment.name === 'client') used.add(name)
  },
})

export const licences = (): Plugin => ({
  name: 'licences',
  apply: 'build',
  generateBundle() {
    if (this.environment.name !== 'client') return
    const source = pageOf([...used].sort().map((name) => licenceOf(name)))
    this.emitFile({ type: 'asset', fileName: LICENCES.slice(1), source })
  },
})

/** A package's name with all licence texts in it, also those of code that it has taken over. */
function licenceOf(name: string, packages = 'node_modules'): string {
  const folder = `${packages}/${name}`
  const { version, license, author, homepage } = JSON.parse(readFileSync(`${folder}/package.json`, 'utf8'))
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((one) => one.isFile() && one.parentPath.split('/').length <= folder.split('/').length + 1)
    .map((one) => `${one.parentPath}/${one.name}`)
    .filter((file) => /^\/(licen[cs]e|copying|notice)/i.test(file.slice(folder.length)))
  // some packages only name their licence, which demands its full text
  const full = `scripts/licences/${license}.txt`
  if (existsSync(full)) files.push(full)
  const by = typeof author === 'object' ? author.name : author
  const head = [`${name} ${version}`, license && `License: ${license}`, by, homepage].filter(Boolean).join('\n')
  return [head, ...files.map((file) => readFileSync(file, 'utf8').trim())].join('\n\n')
}

const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** It has styles of its own, and a way back: in a packed app the user has no other. */
const pageOf = (texts: string[]) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8" />
<meta name="viewport" content="width=device-width, initial-scale=1" />
<title>开源软件许可</title>
<style>
  body { max-width: 50em; margin: auto; padding: 16px; font: 14px/1.6 sans-serif; }
  a { display: inline-block; padding: 12px 0; font-size: 16px; color: #1c64a8; }
  pre { padding: 16px 0; border-top: 1px solid #ddd; white-space: pre-wrap; overflow-wrap: anywhere; font-size: 12px; }
</style>
<a href="./">返回</a>
<h1>开源软件许可</h1>
<p>本应用包含下列开源软件。语音由 MP3 编码器 LAME（@breezystack/lamejs，<a href="https://lame.sourceforge.io/">lame.sourceforge.io</a>）生成，它单独存放在 assets/recorder.writer 文件中，可以替换。</p>
${written(texts)}
</html>
`

const written = (texts: string[]) => texts.map((text) => `<pre>${escaped(text)}</pre>`).join('\n')

/** The same page with the packages of a phone's shell, as far as they are installed. */
export function withShell(page: string, folder: string): string {
  const packages = `${folder}/node_modules`
  const { dependencies } = JSON.parse(readFileSync(`${folder}/package.json`, 'utf8'))
  const names = Object.keys(dependencies).filter((name) => existsSync(`${packages}/${name}`))
  return page.replace('</html>', () => `${written(names.map((name) => licenceOf(name, packages)))}\n</html>`)
}
