/** Writes the licences of all packages in the built app into one page. The user agreement has a link to this page. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { LICENCES } from '../../model/licences.ts'

/** The build also reads drawings from this package without importing them, which `noteLicences` does not notice. */
const DRAWN_FROM = ['@tabler/icons']

const PACKAGE = /^.*\/node_modules\/((?:@[^/]+\/)?[^/]+)\//

const usedPackages = new Set(DRAWN_FROM)

/** Notes the packages that the app and its workers use. The workers, such as the voice recorder, are built first. */
export const noteLicences = (): Plugin => ({
  name: 'note-licences',
  apply: 'build',
  transform(_code, id) {
    const name = PACKAGE.exec(id)?.[1]
    if (name && this.environment.name === 'client') usedPackages.add(name)
  },
})

export const licences = (): Plugin => ({
  name: 'licences',
  apply: 'build',
  generateBundle() {
    if (this.environment.name !== 'client') return
    const source = pageOf([...usedPackages].sort().map((name) => licenceOf(name)))
    this.emitFile({ type: 'asset', fileName: LICENCES.slice(1), source })
  },
})

/** A package's name and its licence texts. Some packages have several, since they contain code by other authors. */
function licenceOf(name: string, packages = 'node_modules'): string {
  const folder = `${packages}/${name}`
  const { version, license, author, homepage } = JSON.parse(readFileSync(`${folder}/package.json`, 'utf8'))
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((one) => one.isFile() && one.parentPath.split('/').length <= folder.split('/').length + 1)
    .map((one) => `${one.parentPath}/${one.name}`)
    .filter((file) => /^\/(licen[cs]e|copying|notice)/i.test(file.slice(folder.length)))
  // the LGPL must be shown in full, but some packages contain only its name
  const full = `scripts/licences/${license}.txt`
  if (existsSync(full)) files.push(full)
  const by = typeof author === 'object' ? author.name : author
  const head = [`${name} ${version}`, license && `License: ${license}`, by, homepage].filter(Boolean).join('\n')
  return [head, ...files.map((file) => readFileSync(file, 'utf8').trim())].join('\n\n')
}

const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** The mp3 encoder must stay in the file that the page names: its licence demands that users can replace it. */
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
${asHtml(texts)}
</html>
`

const asHtml = (texts: string[]) => texts.map((text) => `<pre>${escaped(text)}</pre>`).join('\n')

/** For the Android and iOS apps: adds the licences of packages that only they have, in `node_modules` of `folder`. */
export function addPhoneLicences(page: string, folder: string): string {
  const packages = `${folder}/node_modules`
  const { dependencies } = JSON.parse(readFileSync(`${folder}/package.json`, 'utf8'))
  const names = Object.keys(dependencies).filter((name) => existsSync(`${packages}/${name}`))
  return page.replace('</html>', () => `${asHtml(names.map((name) => licenceOf(name, packages)))}\n</html>`)
}
