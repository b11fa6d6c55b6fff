/** Makes the Android and iOS projects anew, from the built app, its manifest and the files in `phone/own`. */
import { execFileSync } from 'node:child_process'
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import manifest from '#app/manifest.ts'
import { mainActivity, permissionsAndServices, requireAndroid7, versionAndKey } from './android.ts'
import { infoList, versionAndTeam } from './ios.ts'
import { pluginReadmes, privacy } from './privacy.ts'
import { packPages } from './pages.ts'
import { readSettings, requireNoKeyIn } from './settings.ts'

const { id, server, team, key } = readSettings()

/**
 * Runs in `phone`, so the path to the command line tool means `phone/node_modules`. If a command
 * fails, this throws and the steps after it don't run.
 */
const capacitor = (...words: string[]) =>
  execFileSync(process.execPath, ['node_modules/@capacitor/cli/bin/capacitor', ...words], {
    cwd: 'phone',
    stdio: ['ignore', 'ignore', 'inherit'],
  })

const change = (file: string, by: (text: string) => string) =>
  writeFileSync(`phone/${file}`, by(readFileSync(`phone/${file}`, 'utf8')))

const statusBar = { backgroundColor: '#f8f8f8', style: 'LIGHT', overlaysWebView: false }
const opening = { launchAutoHide: false, backgroundColor: '#ffffff', androidScaleType: 'CENTER', showSpinner: false }

// Has to come before the next line, which deletes `phone/android` with everything in it, even a
// key file.
requireNoKeyIn('phone/android', key?.file)
for (const made of ['android', 'ios', 'www']) rmSync(`phone/${made}`, { recursive: true, force: true })
writeFileSync(
  'phone/capacitor.config.json',
  JSON.stringify({
    appId: id,
    appName: manifest.name,
    webDir: 'www',
    backgroundColor: '#f8f8f8',
    plugins: { StatusBar: statusBar, SplashScreen: opening },
  }),
)
// the pages are packed only after `add`: otherwise it would copy them, and `sync` would copy them again
capacitor('add', 'android')
capacitor('add', 'ios', '--packagemanager', 'SPM')
packPages('dist/app', 'phone/www', server)
// Needs both projects and the packed pages, because it copies `phone/www` into the projects.
capacitor('sync')

// replaces the templates' opening pictures by those in `phone/own`
for (const project of ['android/app/src/main/res', 'ios/App/App/Assets.xcassets'])
  for (const file of readdirSync(`phone/${project}`, { recursive: true, encoding: 'utf8' }))
    if (/splash[^/\\]*\.png$/.test(file)) rmSync(`phone/${project}/${file}`)
// Must follow the loop above, which would otherwise delete our own opening pictures as well.
cpSync('phone/own', 'phone', { recursive: true })

/**
 * Java wants the folders to match the package: the id `com.example.app` gives
 * `com/example/app/MainActivity.java`.
 */
const main = `phone/android/app/src/main/java/${id.replaceAll('.', '/')}/MainActivity.java`
mkdirSync(dirname(main), { recursive: true })
writeFileSync(main, mainActivity(id))
// This and the next four changes search for texts of a fresh template, such as `versionCode 1`.
// They belong after `add`, and don't fit a project that has already been changed.
change('android/app/src/main/AndroidManifest.xml', permissionsAndServices)
change('android/app/build.gradle', (template) => versionAndKey(template, key))
change('android/variables.gradle', requireAndroid7)
change('ios/App/App/Info.plist', infoList)
change('ios/App/App.xcodeproj/project.pbxproj', (template) => versionAndTeam(template, team))
// The name and folder must agree with the entries that `versionAndTeam` has put into the Xcode
// project, or Xcode would not find the file.
writeFileSync('phone/ios/App/App/PrivacyInfo.xcprivacy', privacy(pluginReadmes()))
console.log(`The projects of ${id} ${manifest.versionName} are in phone/android and phone/ios.`)
