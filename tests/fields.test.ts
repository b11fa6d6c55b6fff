/*
 * Fills in forms as a user does, with text, choices, dates, pictures and files, and compares what
 * the server has stored. Most tests work on the one résumé of the boss, which is opened before
 * each test and read back through `stored`. As it may keep files and values from an earlier test,
 * checks look for the test's own file or compare with a count taken before. Several tests hold or
 * abort requests to catch the form in the middle of an upload or a save.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { chooseFiles, nextFrames, holdRequests } from './browser.ts'
import type { Files } from './browser.ts'
import { useOffice } from './office.ts'

const office = useOffice()
/**
 * The form is addressed by the user's id, not by that of a record, so it opens whether or not a
 * résumé is stored yet.
 */
const open = () => office.mine.open(`/pages/tabbar/tabbar-5/resume/Edit?EditId=${office.boss.user._id}&back=1`)
const stored = () => office.boss.first('T_resume', { uid: office.boss.user._id })

/**
 * These are functions because `office.mine` may be read only once a test runs, not while the
 * module loads.
 */
const shown = () => office.mine.shown()
const field = (id: string) => office.mine.field(id)
const sheet = () => office.mine.page.locator('.van-popup:visible')
const dialog = () => office.mine.dialog()

/**
 * The tap is passed on as a function, so that `chooseFiles` decides when the browser is asked for
 * files.
 */
const choose = (button: string, files: Files) => chooseFiles(office.mine.page, () => office.mine.tap(button), files)

const text = (name: string, content: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(content) })

// Loading the start page first takes the app out of whatever form it was in.
beforeEach(async () => {
  await office.mine.page.goto('/')
  await shown().waitFor()
  await open()
})

test('a record is filled by touch, with a picture and two files of one name, and opens again as it was', async () => {
  await field('name').locator('textarea').fill('林小雨')
  await field('sex').getByText('男').tap()
  await field('birthday').getByText('请选择日期').tap()
  await sheet().getByText('确认').tap()
  await field('city').getByText('请选择城市').tap()
  // If the sheet weren't open yet, going back would leave the form instead.
  await expect.poll(() => sheet().count()).toBe(1)
  // going back closes the sheet and not the form
  await office.mine.page.goBack()
  await expect.poll(() => sheet().count()).toBe(0)
  await field('city').getByText('请选择城市').tap()
  // 天津市 is the name of both the province and the city, so the text is found more than once. The
  // stored value repeats it for the same reason.
  await sheet().getByText('天津市').first().tap()
  await sheet().getByText('确认').tap()
  await field('remark1').locator('textarea').fill('做事踏实。'.repeat(20))
  await field('payAccount').getByRole('button', { name: '增加结算账号' }).tap()
  // Nineteen digits are more than a JavaScript number can hold exactly, so the account survives
  // only as text.
  await field('payAccount').locator('textarea').last().fill('6217001234567890123')

  // The screenshot is simply a handy source of a real PNG. After cropping, the stored picture is a
  // JPEG.
  const picture = await office.mine.page.screenshot()
  await choose('更换图片', [{ name: '证件照.png', mimeType: 'image/png', buffer: picture }])
  await office.mine.page.locator('.crop').getByText('确定').tap()
  await expect.poll(() => shown().locator('.image-master img').getAttribute('src')).toMatch(/^\/files\/.*\.jpg$/)
  await choose('上传文件', [text('证书.txt', '一'), text('证书.txt', '二')])
  await expect.poll(() => shown().locator('.files-row').count()).toBe(2)
  await office.mine.command('保存')

  await expect.poll(stored).toMatchObject({
    name: '林小雨',
    sex: '1',
    birthday: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
    city: '天津市天津市和平区',
    remark1: '做事踏实。'.repeat(20),
  })
  const { files, images, payAccount, birthday } = (await stored())!
  expect(payAccount.at(-1).account).toBe('6217001234567890123')
  // The names are equal, so only the contents can show that neither file has replaced the other.
  const contents = files.map(async ({ path }: any) => (await fetch(office.server.address + path)).text())
  expect(await Promise.all(contents)).toEqual(['一', '二'])

  // The app leaves the form by itself after saving. Opening it again before that could end on the
  // wrong page.
  await expect.poll(office.mine.route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open()
  await expect.poll(() => field('city').textContent()).toContain('天津市和平区')
  expect(await field('birthday').textContent()).toContain(birthday)
  expect(await field('sex').locator('[aria-checked=true]').textContent()).toContain('男')
  expect(await shown().locator('.image-master img').getAttribute('src')).toBe(images)
  expect(await shown().locator('.files-row').allTextContents()).toEqual(Array(2).fill(expect.stringContaining('证书')))
})

test('a photo is made smaller before it travels', async () => {
  await expect.poll(() => shown().locator('.files-add').count()).toBe(1)
  const photo = await office.mine.page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3000, height: 1500 })
    const drawing = canvas.getContext('2d')!
    for (let at = 0; at < 3000; at += 3) {
      drawing.fillStyle = `hsl(${at * 7} 80% 50%)`
      drawing.fillRect(at, 0, 3, 1500)
    }
    // Only plain values come back from the browser, so the picture travels as the base64 part of
    // its data URL, which is what follows the comma.
    return canvas.toDataURL('image/jpeg', 1).split(',')[1]!
  })
  await choose('上传照片', [{ name: '收据.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(photo, 'base64') }])
  const thumbnail = shown().locator('.files-row', { hasText: '收据.jpg' }).locator('img')
  // The width is 0 until the image has loaded. In the end the 3000 pixels must have become 2048.
  await expect.poll(() => thumbnail.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(2048)
})

test('every picture is uploaded in a format that all parts of the app can show', async () => {
  await expect.poll(() => shown().locator('.files-add').count()).toBe(1)
  // Each entry has the name of the file, its type, and the name under which it must arrive. Of the
  // two WebP pictures, the opaque one becomes a JPEG and the one with transparent parts a PNG.
  const kinds = [
    ['扫描.jpeg', 'image/jpeg', '扫描.jpg'],
    ['网图.webp', 'image/webp', '网图.jpg'],
    ['标志.webp', 'image/webp', '标志.png'],
  ] as const
  for (const [name, mimeType, uploadedAs] of kinds) {
    const picture = await office.mine.page.evaluate(
      ([type, isSeeThrough]) => {
        const canvas = Object.assign(document.createElement('canvas'), { width: 80, height: 80 })
        // A height of 40 leaves the lower half of the 80 rows transparent.
        canvas.getContext('2d')!.fillRect(0, 0, 80, isSeeThrough ? 40 : 80)
        return canvas.toDataURL(type).split(',')[1]!
      },
      [mimeType, uploadedAs.endsWith('png')] as const,
    )
    await choose('上传照片', [{ name, mimeType, buffer: Buffer.from(picture, 'base64') }])
    const thumbnail = shown().locator('.files-row', { hasText: uploadedAs }).locator('img')
    await expect.poll(() => thumbnail.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(80)
    await shown().locator('.files-row', { hasText: uploadedAs }).getByRole('button').last().tap()
    await dialog().getByRole('button', { name: '确定' }).tap()
  }
})

test('the user is told of a file that is too large or fails to upload, and it is not attached', async () => {
  await expect.poll(() => field('name').count()).toBe(1)
  const before = await shown().locator('.files-row').count()
  const folder = mkdtempSync(join(tmpdir(), 'large-'))
  const large = join(folder, '备份.zip')
  writeFileSync(large, '')
  // Stretches the empty file to 99,614,720 bytes without writing them. That is exactly 95 MB, the
  // smallest size that must be refused. The file goes in by its path, since Playwright takes no
  // buffer this large.
  truncateSync(large, 95 * 1024 * 1024)
  await choose('上传文件', large)
  await expect.poll(() => dialog().textContent()).toContain('备份.zip 超过 95 MB限制，无法上传！')
  await dialog().getByText('确定').tap()
  rmSync(folder, { recursive: true })

  await office.mine.page.route('**/files/**', (route) => route.abort())
  await choose('上传文件', [text('合同.txt', '一')])
  await expect.poll(() => dialog().textContent()).toContain('《合同.txt》上传失败，请检查网络！')
  // Compared with the count from the start, because the résumé may already have files from another
  // test.
  expect(await shown().locator('.files-row').count()).toBe(before)
})

test('a user adds a file to a stored address and goes back without saving: he is asked first, and can still save it', async () => {
  const _id = await office.boss.store('T_address', { recipient: '林小雨' })
  await expect.poll(() => field('name').count()).toBe(1)
  await office.mine.open(`/pages/tabbar/tabbar-5/address/Edit?_id=${_id}&back=1`)
  await expect.poll(() => field('recipient').count()).toBe(1)
  await choose('上传文件', [text('路线.txt', '一')])
  // The upload is over here, so the question that follows is about the unsaved change and not
  // about a running upload.
  await office.mine.says('上传成功')
  await office.mine.page.goBack()
  await office.mine.answer('继续编辑')
  await office.mine.save()
  expect(await office.boss.first('T_address', { _id })).toMatchObject({ files: [{ name: '路线.txt' }] })
})

test('a user who leaves a form during an upload is asked first, and gets no message about the file later', async () => {
  const { page } = office.mine
  await expect.poll(() => field('name').count()).toBe(1)
  const release = await holdRequests(page, '**/files/**')
  await choose('上传文件', [text('合同.txt', '一')])
  // The first answer has to keep both the form and the upload, or the second round would get no
  // question.
  for (const answer of ['继续编辑', '离开']) {
    await page.goBack()
    await dialog().getByRole('button', { name: answer }).tap()
    // Otherwise the next step back could meet the old dialog.
    await dialog().waitFor({ state: 'hidden' })
  }
  await expect.poll(() => field('name').count()).toBe(0)
  // The wait is set up before the release, or the answer might slip by.
  const arrived = page.waitForResponse(/files/)
  release()
  await (await arrived).finished()
  await expect.poll(() => page.getByText('上传中').filter({ visible: true }).count()).toBe(0)
  // Gives a late message the time to be drawn before the count. The pattern would match news of
  // success as well as of failure.
  await nextFrames(page)
  expect(await page.getByText(/上传/).filter({ visible: true }).count()).toBe(0)
})

test('a user who goes back while a photo is being made smaller is asked whether he wants to leave the form', async () => {
  const { page } = office.mine
  await expect.poll(() => field('name').count()).toBe(1)
  // The promise never settles, so the app stays at making the photo smaller and sends nothing.
  // That is also why the content needn't be a picture.
  await page.evaluate(() => Object.assign(globalThis, { createImageBitmap: () => new Promise(() => {}) }))
  await choose('上传照片', [{ name: '收据.png', mimeType: 'image/png', buffer: Buffer.from('x') }])
  await page.getByText('上传中').waitFor()
  await page.goBack()
  await dialog().getByRole('button', { name: '离开' }).waitFor()
})

test('a record that is saved during an upload is stored with the file', async () => {
  await expect.poll(() => field('name').count()).toBe(1)
  const release = await holdRequests(office.mine.page, '**/files/**')
  await choose('上传文件', [text('合同.txt', '一')])
  await office.mine.stopWaiting()
  await field('name').locator('textarea').fill('林大雨')
  await office.mine.command('保存')
  // The button shows that the save has begun and is waiting. Releasing the upload earlier would
  // test an ordinary save.
  await shown().locator('.form-foot .van-button--loading').waitFor()
  release()
  await expect.poll(async () => (await stored())?.name).toBe('林大雨')
  expect((await stored())!.files).toContainEqual(expect.objectContaining({ name: '合同.txt' }))
})

test('a form stays locked until its save is answered, also when its user stops waiting', async () => {
  const { page } = office.mine
  const name = () => field('name').locator('textarea')
  await expect.poll(() => name().count()).toBe(1)
  // Holds both adding and changing, since it depends on the earlier tests whether the résumé
  // exists already.
  const release = await holdRequests(page, '**/fn/ZSGC', /TianJia|XiuGai/)
  await name().fill('林中雨')
  await office.mine.command('保存')
  await office.mine.stopWaiting()
  // the locked field takes no tap
  await name()
    .tap({ timeout: 2000 })
    .catch(() => {})
  // The keys go to whatever has the focus, so the text would end up in the field if the tap had
  // got through.
  await page.keyboard.type('后来写的')
  expect(await name().inputValue()).toBe('林中雨')
  await page.goBack()
  await dialog().getByText('继续编辑').tap()
  release()
  // The stored name is the one from the moment of saving.
  await expect.poll(async () => (await stored())?.name).toBe('林中雨')
})
