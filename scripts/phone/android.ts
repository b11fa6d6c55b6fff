/** The changes that main.ts makes to the template of the Android project. */
import manifest from '#app/manifest.ts'
import { androidPermissions } from './needs.ts'
import type { Settings } from './settings.ts'
import { swap, swapAll } from './swap.ts'

export const mainActivity = (id: string) => `package ${id};

import android.os.Bundle;
import com.getcapacitor.BridgeActivity;
import office.phone.PhonePlugin;
import office.phone.UpdatePlugin;

public class MainActivity extends BridgeActivity {

    @Override
    protected void onCreate(Bundle savedInstanceState) {
        registerPlugin(PhonePlugin.class);
        registerPlugin(UpdatePlugin.class);
        super.onCreate(savedInstanceState);
    }
}
`

const service =
  '<service android:name="office.phone.PlayService" android:foregroundServiceType="mediaPlayback" android:exported="false" />'

/** Since Android 11 an app finds the camera app only if it declares that it looks for one. */
const cameras = '<queries><intent><action android:name="android.media.action.IMAGE_CAPTURE" /></intent></queries>'

export function permissionsAndServices(template: string): string {
  // Android gives some of these permissions only to the phone's own apps; without this each build would warn of them
  const tools = 'xmlns:tools="http://schemas.android.com/tools" tools:ignore="MockLocation,ProtectedPermissions"'
  const permissions = androidPermissions.map((name) => `<uses-permission android:name="${name}" />`).join('\n    ')
  return swapAll(template, [
    ['<manifest ', `<manifest ${tools} `],
    // on Android 10 the app may not write into the documents folder without this
    ['<application', '<application\n        android:requestLegacyExternalStorage="true"'],
    ['<activity', '<activity\n            android:windowSoftInputMode="adjustResize"'],
    ['</application>', `    ${service}\n    </application>`],
    ['<uses-permission android:name="android.permission.INTERNET" />', permissions],
    ['</manifest>', `\n    ${cameras}\n</manifest>`],
  ])
}

/** The app stores an update among its own files. Android 6 can't install it from there. */
export const requireAndroid7 = (template: string) => swap(template, 'minSdkVersion = 23', 'minSdkVersion = 24')

type Key = NonNullable<Settings['key']>

export const versionAndKey = (template: string, key?: Key) =>
  swapAll(template, [
    ['versionCode 1\n', `versionCode ${manifest.versionCode}\n`],
    ['versionName "1.0"', `versionName "${manifest.versionName}"`],
    ...(key ? [['    buildTypes {\n        release {\n', signedWith(key)]] : []),
  ])

const quoted = (text: string) => `'${text.replaceAll('\\', '/').replaceAll("'", "\\'")}'`

/** The password is in no file. Android Studio asks for it when ANDROID_KEY_PASSWORD is not set. */
const signedWith = ({ file, alias }: Key) => `    def password = System.getenv('ANDROID_KEY_PASSWORD')
    signingConfigs {
        release {
            storeFile file(${quoted(file)})
            storePassword password
            keyAlias ${quoted(alias)}
            keyPassword password
        }
    }
    buildTypes {
        release {
            if (password) signingConfig signingConfigs.release
`
