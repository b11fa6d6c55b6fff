/** Compresses the built app once, so that no request waits for it. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import type { Plugin } from 'vite'

export function compress(): Plugin {
  return {
    name: 'compress',
    apply: 'build',
    // Runs after the files have been written. The list is read before the loop adds to the folder,
    // and the new endings do not match the pattern, so nothing is compressed twice.
    writeBundle({ dir }) {
      // Other environments of the build are passed over.
      if (this.environment.name !== 'client' || !dir) return
      for (const file of readdirSync(dir, { recursive: true, encoding: 'utf8' })) {
        if (!/\.(js|css|svg|json|wasm)$/.test(file)) continue
        const content = readFileSync(`${dir}/${file}`)
        if (content.length < 1024) continue
        writeFileSync(`${dir}/${file}.br`, brotliCompressSync(content))
        writeFileSync(`${dir}/${file}.gz`, gzipSync(content, { level: 9 }))
      }
    },
  }
}
