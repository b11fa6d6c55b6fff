/** Keeps the icon font small, for a fast first start. An icon stays only if the code has its whole name in quotes. */
import { readdirSync, readFileSync } from 'node:fs'
import subset from 'subset-font'
import type { Plugin } from 'vite'

/**
 * The group takes the base64 text of the woff2 font. The match also covers the woff source after
 * it, so replacing the match drops that fallback.
 */
const FONT = /url\(data:font\/woff2[^,]*,([^)]+)\) format\("woff2"\),url\([^)]*\) format\("woff"\)/
const ICON = /\.van-icon-([\w-]+):before\{content:"\\(\w+)"\}/g

export const iconFont = (): Plugin => ({
  name: 'icon-font',
  apply: 'build',
  enforce: 'pre',
  transform: {
    filter: { id: /vant\/es\/icon\/index\.css$/ },
    async handler(css) {
      const font = FONT.exec(css)?.[1]
      if (!font) throw new Error('The style sheet of the icons no longer has their font in it.')
      const names = quotedWords()
      let letters = ''
      const rules = css.replace(ICON, (rule, name: string, code: string) => {
        if (!names.has(name)) return ''
        // The code is hexadecimal: `\e600` in the style sheet gives the character U+E600, which
        // the smaller font must then contain.
        letters += String.fromCodePoint(Number.parseInt(code, 16))
        return rule
      })
      const small = await subset(Buffer.from(font, 'base64'), letters, { targetFormat: 'woff2' })
      return rules.replace(FONT, `url(data:font/woff2;base64,${small.toString('base64')}) format("woff2")`)
    },
  },
})

/**
 * Vant's own files are read too, since its components show icons that the app never names.
 */
function quotedWords() {
  const files = ['app', 'node_modules/vant/es'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => `${folder}/${file}`),
  )
  const code = files.filter((file) => /\.(vue|ts|mjs)$/.test(file)).map((file) => readFileSync(file, 'utf8'))
  // The quotes are only looked at, not consumed, and a word with a space or a dot does not match.
  // A name put together at run time, such as `arrow-${side}`, is not found, and its icon would
  // vanish from the build.
  return new Set(code.join('\n').match(/(?<=["'])[\w-]+(?=["'])/g))
}
