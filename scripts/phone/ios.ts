/** The changes that main.ts makes to the template of the iOS project. */
import manifest from '#app/manifest.ts'
import { reasons } from './needs.ts'
import { swap, swapAll } from './swap.ts'

const entries = {
  ...Object.fromEntries(Object.entries(reasons).map(([key, reason]) => [key, `<string>${reason}</string>`])),
  UIBackgroundModes: '<array><string>audio</string></array>',
  // with these two, users find exported files in the phone's own list of files
  UIFileSharingEnabled: '<true/>',
  LSSupportsOpeningDocumentsInPlace: '<true/>',
}

export function infoList(template: string): string {
  const added = Object.entries(entries).map(([key, value]) => `\t<key>${key}</key>\n\t${value}\n`)
  // the phone's own dialogs speak the app's language
  const inChinese = swap(template, '<string>en</string>', '<string>zh_CN</string>')
  return swap(inChinese, '</dict>\n</plist>', `${added.join('')}</dict>\n</plist>`)
}

/** `team` is the Apple team that signs the packages. If it is empty, the developer chooses a team in Xcode. */
export const versionAndTeam = (template: string, team = '') =>
  swapAll(template, [
    ['MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${manifest.versionName};`],
    ['CURRENT_PROJECT_VERSION = 1;', `CURRENT_PROJECT_VERSION = ${manifest.versionCode};`],
    ['CODE_SIGN_STYLE = Automatic;', `CODE_SIGN_STYLE = Automatic;${team && `\n\t\t\t\tDEVELOPMENT_TEAM = ${team};`}`],
    ...Object.entries(privacyFile),
  ])

/** Xcode packs the privacy file only if the project names it in these four places, by two ids that we have made up. */
const privacyFile = {
  '/* End PBXBuildFile section */':
    '\t\tA0FF1CE000000000000000B1 /* PrivacyInfo.xcprivacy in Resources */ = {isa = PBXBuildFile; fileRef = A0FF1CE000000000000000A1 /* PrivacyInfo.xcprivacy */; };\n/* End PBXBuildFile section */',
  '/* End PBXFileReference section */':
    '\t\tA0FF1CE000000000000000A1 /* PrivacyInfo.xcprivacy */ = {isa = PBXFileReference; lastKnownFileType = text.xml; path = PrivacyInfo.xcprivacy; sourceTree = "<group>"; };\n/* End PBXFileReference section */',
  '/* Info.plist */,\n': '/* Info.plist */,\n\t\t\t\tA0FF1CE000000000000000A1 /* PrivacyInfo.xcprivacy */,\n',
  '/* LaunchScreen.storyboard in Resources */,\n':
    '/* LaunchScreen.storyboard in Resources */,\n\t\t\t\tA0FF1CE000000000000000B1 /* PrivacyInfo.xcprivacy in Resources */,\n',
}
