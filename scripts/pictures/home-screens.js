/**
 * The app's icon on phones, and the picture that a phone shows while the app opens. `node scripts/pictures.js` draws
 * them into the folder `phone/own`.
 */
import { svg } from './draw.js'
import { logo, mark, square } from './scenes.js'

const resources = 'android/app/src/main/res'
const assets = 'ios/App/App/Assets.xcassets'

/** Android sorts screens by sharpness: an `xhdpi` screen has twice as many pixels per centimetre as an `mdpi` one. */
const screens = { mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 }

/** The width of the logo while the app opens. `index.html` uses the same width, so that the logo does not jump. */
const OPENING = 90
/** iOS stretches the picture over the height of the screen. */
const SCREEN_HEIGHT = 844

function opening(size) {
  const width = Math.round((OPENING * size) / SCREEN_HEIGHT)
  const edge = (size - width) / 2
  return svg(size, size, `${square(size, '#ffffff')}<g transform="translate(${edge} ${edge})">${logo(width)}</g>`)
}

export const homeScreens = {
  ...Object.fromEntries(
    Object.entries(screens).flatMap(([name, scale]) => [
      [`${resources}/mipmap-${name}/ic_launcher.png`, logo(48 * scale)],
      [`${resources}/mipmap-${name}/ic_launcher_round.png`, logo(48 * scale, 0.5)],
      // phones cut the icon's background into a shape of their own, and may move this mark on it
      [
        `${resources}/mipmap-${name}/ic_launcher_foreground.png`,
        svg(108 * scale, 108 * scale, mark(108 * scale, 0.36, '#ffffff')),
      ],
    ]),
  ),
  [`${resources}/drawable-xxxhdpi/opening.png`]: logo(OPENING * screens.xxxhdpi),
  [`${assets}/AppIcon.appiconset/AppIcon-512@2x.png`]: logo(1024, 0),
  [`${assets}/Splash.imageset/splash.png`]: opening(2048),
}
