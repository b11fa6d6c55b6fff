import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import { ownPicturesOnly } from '#model/files.ts'
import { LICENCES } from '#model/licences.ts'
import { addPhoneLicences } from '../licences/index.ts'

/** Copies the built app into the folder that is packed for phones, and writes the server's address into its page. */
export function packPages(built: string, folder: string, server: string) {
  // compressed copies are for browsers, which load them over the network
  cpSync(built, folder, { recursive: true, filter: (file) => !/\.(br|gz)$/.test(file) })
  const page = readFileSync(`${built}/index.html`, 'utf8')
  writeFileSync(folder + LICENCES, addPhoneLicences(readFileSync(built + LICENCES, 'utf8'), 'phone'))
  const rules = `<meta http-equiv="content-security-policy" content="${ownPicturesOnly([new URL(server).origin])}" />`
  const head = `${rules}<meta name="server" content="${server}" /></head>`
  writeFileSync(`${folder}/index.html`, page.replace('</head>', head))
}
