import { cpSync, readFileSync, writeFileSync } from 'node:fs'

/** The built app as a folder that finds its server from wherever it lies. */
export function packPages(built: string, folder: string, server: string) {
  // what is compressed is for the road
  cpSync(built, folder, { recursive: true, filter: (file) => !/\.(br|gz)$/.test(file) })
  const page = readFileSync(`${built}/index.html`, 'utf8')
  writeFileSync(`${folder}/index.html`, page.replace('</head>', `<meta name="server" content="${server}" /></head>`))
}
