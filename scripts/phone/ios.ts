/** The iOS project: changes to its template's files. */
import manifest from '#app/manifest.ts'
import { reasons } from './needs.ts'
import { swap } from './swap.ts'

const entries = {
  ...Object.fromEntries(Object.entries(reasons).map(([key, reason]) => [key, `<string>${reason}</string>`])),
  UIBackgroundModes: '<array><string>audio</string></array>',
  // exported files are found in the phone's own list of files
  UIFileSharingEnabled: '<true/>',
  LSSupportsOpeningDocumentsInPlace: '<true/>',
}

export function infoList(template: string): string {
  const added = Object.entries(entries).map(([key, value]) => `\t<key>${key}</key>\n\t${value}\n`)
  // the phone's own dialogs speak the app's language
  const inChinese = swap(template, '<string>en</string>', '<string>zh_CN</string>')
  return swap(inChinese, '</dict>\n</plist>', `${added.join('')}</dict>\n</plist>`)
}

export const xcode = (template: string) =>
  swap(
    swap(template, 'MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${manifest.versionName};`),
    'CURRENT_PROJECT_VERSION = 1;',
    `CURRENT_PROJECT_VERSION = ${manifest.versionCode};`,
  )
