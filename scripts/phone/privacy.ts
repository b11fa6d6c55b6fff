/** What Apple wants to be told before it takes an app: what is kept of its users, and why their phones are asked for things. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'

/** All of it belongs to an account and makes the app work; nobody is followed. */
const kept = [
  'Name',
  'PhoneNumber',
  'PhysicalAddress',
  'UserID',
  'OtherFinancialInfo',
  'PhotosorVideos',
  'AudioData',
  'OtherUserContent',
]

const plugins = 'phone/node_modules/@capacitor'

/** Each plugin says in its own papers what it has to give a reason for. */
export const pluginPapers = () =>
  readdirSync(plugins)
    .map((name) => `${plugins}/${name}/README.md`)
    .filter((file) => existsSync(file))
    .map((file) => readFileSync(file, 'utf8'))

const REASON = /<string>(NSPrivacyAccessedAPICategory\w+)<\/string>[^]*?<string>([\dA-F]{4}\.\d)<\/string>/g

export function privacy(papers: string[]): string {
  const reasons = new Map(papers.flatMap((text) => [...text.matchAll(REASON)].map(([, what, why]) => [what!, why!])))
  // whose papers are written otherwise now, would be refused without a word of it here
  if (!reasons.size) throw new Error('The plugins no longer say what Apple wants a reason for.')
  const used = [...reasons].map(
    ([what, why]) => `
    <dict>
      <key>NSPrivacyAccessedAPIType</key>
      <string>${what}</string>
      <key>NSPrivacyAccessedAPITypeReasons</key>
      <array><string>${why}</string></array>
    </dict>`,
  )
  const collected = kept.map(
    (what) => `
    <dict>
      <key>NSPrivacyCollectedDataType</key>
      <string>NSPrivacyCollectedDataType${what}</string>
      <key>NSPrivacyCollectedDataTypeLinked</key>
      <true/>
      <key>NSPrivacyCollectedDataTypeTracking</key>
      <false/>
      <key>NSPrivacyCollectedDataTypePurposes</key>
      <array><string>NSPrivacyCollectedDataTypePurposeAppFunctionality</string></array>
    </dict>`,
  )
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>NSPrivacyTracking</key>
  <false/>
  <key>NSPrivacyTrackingDomains</key>
  <array/>
  <key>NSPrivacyAccessedAPITypes</key>
  <array>${used.join('')}
  </array>
  <key>NSPrivacyCollectedDataTypes</key>
  <array>${collected.join('')}
  </array>
</dict>
</plist>
`
}
