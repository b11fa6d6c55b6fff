/** How soon a slow phone shows its list of 50 chats, with 5,000 messages in each. */
import { administrator, onSlowPhone } from '../bench-shared/slow-phone.ts'
import { median, ms } from '../bench-shared/times.ts'
import { fillFriends, fillMessages, MESSAGE } from '../bench-shared/chats.ts'

const CHATS = 50
const OLD_MESSAGES = 5000
const TIMES = 5

await onSlowPhone(
  async (db) => {
    await fillFriends(db, administrator.id, 1, CHATS)
    await fillMessages(db, administrator.id, OLD_MESSAGES)
  },
  async ({ page, open, card }) => {
    let size = 0
    page.on('response', async (reply) => {
      if (/"ChaXun".*"T_friend"|"T_friend".*"ChaXun"/.test(reply.request().postData() ?? ''))
        size = (await reply.body().catch(() => Buffer.of())).length
    })
    const start = async () => {
      await page.goto('about:blank')
      const began = performance.now()
      await open('/pages/tabbar/tabbar-2/tabbar-2')
      await card(MESSAGE).first().waitFor()
      return performance.now() - began
    }
    const first = await start()
    await page.waitForTimeout(5000)
    const later: number[] = []
    while (later.length < TIMES) later.push(await start())
    console.log(
      `${CHATS} chats of ${OLD_MESSAGES} messages: there ${ms(first)} after the first start, ${ms(median(later))} after later ` +
        `ones; ${(size / 1024).toFixed(0)} KB come with the friends`,
    )
  },
)
