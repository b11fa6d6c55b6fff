/**
 * `npm run phone` packs the app for phones. These tests open the packed app in a browser. A script in the page imitates
 * Android, and answers the app's calls.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { packPages } from '../scripts/phone/pages.ts'
import { phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { addressOfChat, befriend, sendPictures } from './chats.ts'
import { openToolsByLongPress } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

/**
 * The phone of these tests is opened in beforeAll and signs in only in the second test, because
 * the first one needs an app whose user has not agreed to anything yet.
 */
const office = useOffice({ signedIn: false })
/** The address under which the packed app's pages lie inside an Android phone. */
const ORIGIN = 'https://localhost'
/**
 * The route in beforeAll looks up a file's content type here by its extension. Another extension,
 * say .png, gives undefined, and the reply then states no type.
 */
const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }
/**
 * mkdtempSync adds random characters to the name, so two runs at once never share a folder.
 * afterAll deletes it.
 */
const folder = mkdtempSync(join(tmpdir(), 'packed-'))
/**
 * One phone serves all tests of this file, and they depend on their order: the second signs in for
 * those after it, and the last one counts the pages that the others have left open.
 */
let mine: Phone

/** Runs in the page: notes what the app has `asked` the phone, and answers as a phone would. */
function imitate() {
  // The keys are plugin and method, joined by a dot. A method without an entry resolves to
  // undefined. The uri is what the sheet test later expects in the call of `Phone.open`.
  const answers: Record<string, unknown> = {
    'Device.getInfo': { model: 'Office Phone 3' },
    'StatusBar.getInfo': { height: 0 },
    'Network.getStatus': { connectionType: 'wifi' },
    'Filesystem.writeFile': { uri: 'file:///documents/sheet.xls' },
  }
  // A name in this table wins over one in `answers`: its object is thrown inside an async
  // function, so the app gets a rejected promise.
  const refusals: Record<string, object> = { 'Update.install': { code: 'FOREIGN', message: 'not this app' } }
  // Holds name and options in the order of the calls. A full page load runs imitate again and
  // starts an empty list, while a change of the address after the # keeps it.
  const asked: [string, any][] = []
  // Keeps one listener per event; a later one replaces the earlier. The `remove` handed back does
  // nothing, so pressBack still reaches a listener that the app has given up.
  const listeners: Record<string, (news: object) => void> = {}
  Object.assign(window, {
    asked,
    listeners,
    Capacitor: {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      async nativePromise(plugin: string, method: string, options: object) {
        const name = `${plugin}.${method}`
        // Noted before the refusal is thrown, so that a refused call can be found in `asked` too.
        // The update test needs this.
        asked.push([name, options])
        if (refusals[name]) throw refusals[name]
        return answers[name]
      },
      addListener(plugin: string, event: string, listener: (news: object) => void) {
        listeners[`${plugin}.${event}`] = listener
        return { remove() {} }
      },
    },
  })
}

/**
 * Returns the options of each call with this name, oldest first, or an empty list. The inner
 * function runs in the page and cannot see `name`, which is therefore passed in as `wanted`.
 */
const asked = (name: string): Promise<any[]> =>
  mine.page.evaluate(
    (wanted) => (window as any).asked.filter(([one]: [string]) => one === wanted).map(([, options]: any) => options),
    name,
  )

/**
 * Fails if the app has not registered a listener for the back key yet.
 */
const pressBack = () => mine.page.evaluate(() => (window as any).listeners['App.backButton']({}))

/**
 * Runs in the page. Returns whether the app could draw this picture on a poster: the browser lets it do so only if the
 * server that has the picture gives permission.
 */
async function canBeDrawn(shown: Element) {
  const { src } = shown as HTMLImageElement
  // crossOrigin is set before src, so the loading that src starts already asks the server for
  // permission. Without permission `decode` rejects, and that becomes false.
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src })
  return picture.decode().then(
    () => true,
    () => false,
  )
}

beforeAll(async () => {
  packPages('dist/app', folder, office.server.address)
  mine = await phone(ORIGIN)
  // without this permission Chromium lets no page of another origin reach a server on this machine
  await mine.page.context().grantPermissions(['local-network-access'])
  // An init script runs before the page's own scripts, so the app finds `Capacitor` from its first
  // line on. It must be added before `goto`.
  await mine.page.addInitScript(imitate)
  // Requests to ORIGIN are answered from the folder and reach no network. A path without a file
  // makes readFileSync throw.
  await mine.page.route(`${ORIGIN}/**`, (route) => {
    const { pathname } = new URL(route.request().url())
    const file = pathname === '/' ? '/index.html' : pathname
    return route.fulfill({ body: readFileSync(folder + file), contentType: types[extname(file)] })
  })
  await mine.page.goto('/')
})
afterAll(async () => {
  // `mine` is still undefined if beforeAll failed early; the folder is removed all the same.
  await mine?.close()
  rmSync(folder, { recursive: true, force: true })
})

test('the app asks nothing of the phone before its user agrees to the privacy policy', async () => {
  const { page } = mine
  await page.getByRole('button', { name: '拒绝' }).tap()
  await page.getByRole('button', { name: '退出应用' }).tap()
  await expect.poll(() => asked('App.exitApp')).toHaveLength(1)
  expect(await asked('Device.getInfo')).toHaveLength(0)
  expect(await page.getByText('《隐私政策》').getAttribute('href')).toBe(
    `${office.server.address}/#/pages/tabbar/tabbar-5/privacy/policy`,
  )
  // The imitated `exitApp` closes nothing, so the same page can now be used to agree.
  await page.getByRole('button', { name: '同意并继续' }).tap()
  await mine.shown().waitFor()
  expect(await asked('Device.getInfo')).toHaveLength(1)
})

test('pictures are exchanged between the phone’s app and the web', async () => {
  const { boss, clerk } = office
  // Befriending happens once in each direction: the boss's phone opens the chat from the first
  // call, `mine` the one from the second.
  const [theirs, ours] = [await befriend(boss, clerk), await befriend(clerk, boss)]
  let hasNews = false
  // Playwright reports a socket only when it opens, so this must be in place before the sign-in.
  mine.page.on('websocket', (socket) => socket.on('framereceived', () => (hasNews = true)))
  await mine.signIn(readSettings().demo)
  await expect.poll(mine.route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await mine.open(addressOfChat(ours))
  const other = await boss.phone()
  await other.open(addressOfChat(theirs))
  // The third value is the number of pictures the receiver then shows: first 1, the one sent to
  // it; then 2, as the other phone also shows the picture it sent itself.
  for (const [from, to, count] of [
    [other, mine, 1],
    [mine, other, 2],
  ] as const) {
    await sendPictures(from, 'app/static/logo.png')
    const pictures = to.shown().getByLabel('图片').locator('img')
    await expect.poll(() => pictures.count()).toBe(count)
    expect(await pictures.last().evaluate(canBeDrawn)).toBe(true)
  }
  await expect.poll(() => hasNews).toBe(true)
})

test('an exported sheet is saved in the phone’s documents, and opened from there', async () => {
  const staff = await office.boss.first('T_staff', { gid })
  await mine.open(`${GROUP}/personnel/staff/Edit?_id=${staff!._id}`)
  await expect.poll(mine.route).toBe(`${GROUP}/personnel/staff/Edit`.slice(1))
  await mine.command('导出Excel')
  await mine.page.getByRole('button', { name: '确定' }).tap()
  const [{ path, directory }] = await asked('Filesystem.writeFile')
  expect(directory).toBe('DOCUMENTS')
  // `\1` demands that folder and file have the same name, as in
  // 导出的Excel/A12345678901234(用wps打开)/A12345678901234(用wps打开).xls.
  expect(path).toMatch(/^导出的Excel\/(.+\d{14}\(用wps打开\))\/\1\.xls$/)
  await expect.poll(() => asked('Phone.open')).toEqual([{ uri: 'file:///documents/sheet.xls' }])
})

test('a picture comes from the album or the camera, as the user chooses', async () => {
  await mine.open(`/pages/tabbar/tabbar-5/resume/Edit?EditId=${readSettings().demo.id}&back=1`)
  await mine.tap('更换图片')
  await mine.page.getByText('从相册选择').waitFor()
  // The back key must close the choice and not the page: the next tap on 更换图片 needs the page still
  // there.
  await pressBack()
  await mine.page.getByText('从相册选择').waitFor({ state: 'hidden' })
  await mine.tap('更换图片')
  // The wait starts before the tap, or the event could pass unnoticed.
  const chooser = mine.page.waitForEvent('filechooser')
  await mine.page.getByText('拍照').tap()
  expect(await (await chooser).element().getAttribute('capture')).toBe('environment')
})

test('an update that belongs to another app is not installed, and the user is told why', async () => {
  const files = [{ name: 'office.apk', path: '/files/office.apk' }]
  await office.boss.store('T_edition', { appName: '助理', versionName: '2.0', versionCode: '200', newest: '1', files })
  await mine.open('/pages/tabbar/tabbar-5/update/update?back=1')
  await mine.tap('确定')
  await mine.says('安装包不是本应用的，没有安装')
  expect(await asked('Update.install')).toEqual([{ address: `${office.server.address}/files/office.apk` }])
})

test('the back key closes pages one by one, and on the last open page it leaves the app', async () => {
  // the tests above have opened four pages over the first one
  for (let pages = 4; pages > 0; pages--) {
    expect(await asked('App.minimizeApp')).toHaveLength(0)
    // Waiting for the route to change keeps the next press from coming before this page has
    // closed.
    const before = await mine.route()
    await pressBack()
    await expect.poll(mine.route).not.toBe(before)
  }
  expect(await mine.route()).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await mine.page.getByRole('tab', { name: '消息' }).tap()
  await openToolsByLongPress(mine.page, mine.card('管理员'))
  // This press must be used up by the drawer; only the next one may leave the app.
  await pressBack()
  await mine.page.locator('.tool-drawer:visible').waitFor({ state: 'hidden' })
  expect(await asked('App.minimizeApp')).toHaveLength(0)
  await pressBack()
  await expect.poll(() => asked('App.minimizeApp')).toHaveLength(1)
})
