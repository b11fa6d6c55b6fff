/** Fills the trial company with the books of a small workshop. Browser tests use these books. */
import { readSettings } from '#cloud/settings.ts'
import { loadPinyin } from '#model/pinyin.ts'
import type { Doc, Filter } from '#model/request.ts'
import { aboutApp } from './areas/about-app.ts'
import { attendance, punches } from './areas/attendance.ts'
import { company, contacts, profile } from './areas/company.ts'
import { goods } from './areas/goods.ts'
import { money, requests } from './areas/money.ts'
import { pay } from './areas/pay.ts'
import { privateSheetsOfBoss, privateSheetsOfTrial, unreadMessagesFrom } from './areas/people.ts'
import { staff } from './areas/staff.ts'
import { trade } from './areas/trade.ts'
import { Books } from './books.ts'
import { uploadPictures } from './pictures.ts'
import { signIn } from './session.ts'
import type { Session } from './session.ts'
import type { Sheet } from './sheet.ts'

/** The books are filled in this order: each area refers to records of those before it. */
const areas = [company, staff, goods, trade, punches, attendance, money, pay, requests]

/**
 * The server has put records into these tables already. They are read before the areas are
 * written, so that a row with the same name changes the existing record and doesn't add a second
 * one.
 */
const filledInNewCompany = ['T_structure', 'T_attClass', 'T_otherWage', 'T_wage', 'T_position', 'T_staff', 'T_stock']

async function fill() {
  await loadPinyin()
  const { administrator, demo, demoGroupId, host, port } = readSettings()
  const address = process.env.SERVER || `http://${host}:${port}`
  const boss = await signIn(address, administrator.username, administrator.password)
  const trial = await signIn(address, demo.username, demo.password)
  const { groupname, ...rest } = profile
  // The company gets its name in the last step of a run, so a match on both id and name means that
  // an earlier run reached its end.
  if (await has(boss, 'T_group', { _id: demoGroupId, groupname }))
    return console.log('The trial company has its books already.')
  // The first contact is there but the name is not: an earlier run stopped halfway. Going on would
  // double what it wrote, so this throws before anything is changed.
  if (await has(boss, 'T_groupBook', { gid: demoGroupId, username: contacts[0]!.username }))
    throw new Error(
      'The trial company has these books already, or a part of them if an earlier run was broken off: to fill it again ' +
        'would enter them twice. To get complete books, start a server with an empty folder in DATA_DIR.',
    )

  const pictures = await uploadPictures(boss)
  await change(boss, 'T_group', demoGroupId, { ...rest, images: pictures.company })
  // Also updates the picture in boss.user, which the chat logs copy later.
  await change(boss, 'uni-id-users', boss.user._id, { images: pictures['1001'] })
  await change(trial, 'uni-id-users', trial.user._id, { images: pictures['1002'] })

  const people = { boss: boss.user, trial: trial.user }
  // The boss must come before the trial user, as the staff area gives these accounts to its first
  // two people in this order.
  const books = new Books(boss, demoGroupId, Object.values(people), pictures)
  for (const tbname of filledInNewCompany) await books.readExisting(tbname)
  // Calls an area only when the one before it is stored, since areas look up ids in the books as
  // they build their rows. The inner await is for pay, which asks the server first.
  for (const area of areas) await write(books, await area(books))
  await write(books, [...privateSheetsOfBoss(people), ...aboutApp()])
  await write(books, privateSheetsOfTrial(people), trial)
  // Sends one message at a time, so that they arrive in the order of the list.
  for (const item of unreadMessagesFrom(boss.user)) await boss.call('sendChat', { receiver: trial.user._id, item })
  // names the company last, because the check above takes the name as a sign of complete books
  await change(boss, 'T_group', demoGroupId, { groupname })
  console.log(`The trial company has its books. Sign in at ${address} as ${demo.username}, password ${demo.password}.`)
}

/**
 * Without a writer, the undefined value makes Books.write fall back on the owner's session.
 */
async function write(books: Books, sheets: Sheet[], writer?: Session) {
  for (const sheet of sheets) {
    await books.write(sheet, writer)
    console.log(`${sheet.tbname.trim()}: ${sheet.rows.length}`)
  }
}

const has = async ({ ask }: Session, tbname: string, matchObj: Filter) =>
  Boolean((await ask({ tbname, M_action: 'ChaXunCount', matchObj })).total)

/**
 * Changes the record on the server, and also the session's copy if the record is the signed-in
 * user's own. Otherwise later steps would read the old values from `user`.
 */
async function change({ ask, user }: Session, tbname: string, _id: string, contentObj: Doc) {
  await ask({ tbname, M_action: 'XiuGai', matchObj: { _id }, contentObj })
  if (user._id === _id) Object.assign(user, contentObj)
}

await fill()
