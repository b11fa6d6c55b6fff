/** Makes the privacy file that Apple demands: which user data the app keeps, and why it uses some functions of iOS. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'

const collectedData = [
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

/** The README of each plugin names the functions of iOS that it uses, with the reasons for Apple. */
export const pluginReadmes = () =>
  readdirSync(plugins)
    .map((name) => `${plugins}/${name}/README.md`)
    .filter((file) => existsSync(file))
    .map((file) => readFileSync(file, 'utf8'))

const FUNCTION_AND_REASON =
  /<string>(NSPrivacyAccessedAPICategory\w+)<\/string>[^]*?<string>([\dA-F]{4}\.\d)<\/string>/g

export function privacy(readmes: string[]): string {
  const reasons = new Map(
    readmes.flatMap((text) => [...text.matchAll(FUNCTION_AND_REASON)].map(([, what, why]) => [what!, why!])),
  )
  // Apple refuses an app without these reasons, and the build gives no warning
  if (!reasons.size)
    throw new Error('The READMEs of the plugins no longer say for which functions Apple demands a reason.')
  const used = [...reasons].map(
    ([what, why]) => `
    <dict>
      <key>NSPrivacyAccessedAPIType</key>
      <string>${what}</string>
      <key>NSPrivacyAccessedAPITypeReasons</key>
      <array><string>${why}</string></array>
    </dict>`,
  )
  const collected = collectedData.map(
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
