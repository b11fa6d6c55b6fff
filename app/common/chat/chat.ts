/** Sends messages, one after the other: each stands in the chat at once, and is marked until the back end has it. */
import { reactive } from 'vue'
import { now } from '#model/clock.ts'
import { plays, TEXT, type ContentType, type LogItem, type Outgoing, type Sent } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { networkType } from '#app/kit/phone.ts'
import { check } from '#app/common/check/index.ts'
import { da } from '#app/common/data/da.ts'
import { forget, isOwnChange } from './log.ts'
import { setStoFriendList } from './kept.ts'

export interface Said {
  content: string
  contentType: ContentType
  contentDuration?: number
}

/** A server that is started anew is back after a moment. */
const PAUSES = [1000, 3000, 5000, 10_000]

/** By receiver: what one of them has to wait for must not keep the others waiting. */
const last = new Map<string, Promise<unknown>>()
const underWay = new Set<string>()

const newId = () => `send${check.genID(10)}`

/** Rejects when it was not sent; then it has left the chat again. */
export async function say(friend: Doc, said: Said, hasBeenSentId = newId()): Promise<void> {
  const item: LogItem = {
    hasBeenSentId,
    ...said,
    images: da.userInfo.images ?? '',
    nickname_fid: da.uid,
    isItMe: true,
    createTime: now(),
    sendCol: true,
    ...(plays(said.contentType) && { anmitionPlay: false }),
  }
  friend.log = [...(friend.log || []), item]
  setStoFriendList()
  try {
    await deliver(friend, item)
  } catch (error) {
    forget(friend, hasBeenSentId)
    throw error
  } finally {
    setStoFriendList()
  }
}

export interface Draft {
  content: string
  /** What is on its way, in its order. */
  sending: string[]
  /** A text that could not be sent. It may be stored all the same: sent again, it is the same message. */
  unsent?: { content: string; id: string }
}

const drafts = new Map<string, Draft>()

/** What was typed and not sent waits in the box, also for the next time. */
export function draftFor({ _id }: Doc): Draft {
  const draft = drafts.get(_id) ?? reactive<Draft>({ content: '', sending: [] })
  drafts.set(_id, draft)
  return draft
}

/** The next message can be written while this one is on its way. */
export async function sendDraft(friend: Doc): Promise<void> {
  const draft = draftFor(friend)
  const { content, unsent } = draft
  const id = unsent?.content === content ? unsent.id : newId()
  Object.assign(draft, { content: '', sending: [...draft.sending, content], unsent: undefined })
  try {
    await say(friend, { content, contentType: TEXT }, id)
    draft.sending = draft.sending.slice(1)
  } catch (error) {
    const { sending } = draft
    // those behind it come back with it
    if (sending.length === 1) draft.unsent = { content, id }
    draft.content = [...sending, draft.content].filter(Boolean).join(' ')
    draft.sending = []
    throw error
  }
}

/** What was thought lost has been stored after all. */
export function settleDraft(friend: Doc) {
  const draft = draftFor(friend)
  const { content, unsent } = draft
  if (!unsent || !friend.log?.some((item: LogItem) => item.hasBeenSentId === unsent.id)) return
  Object.assign(draft, { unsent: undefined, ...(content === unsent.content && { content: '' }) })
}

/** What the app was sending when it ended. */
export async function sendUnsent() {
  for (const friend of da.friendList || [])
    for (const item of (friend.log || []) as LogItem[])
      if (item.sendCol && !underWay.has(item.hasBeenSentId))
        await deliver(friend, item).catch(({ status }) => void (status && forget(friend, item.hasBeenSentId)))
}

function deliver(friend: Doc, { sendCol: _, ...item }: LogItem): Promise<void> {
  const { uid, sysInfo } = da
  underWay.add(item.hasBeenSentId)
  const phone = { sendTerminal: sysInfo.platform, sendName: sysInfo.model }
  const message: Outgoing = { receiver: friend.nickname_fid, item, ...phone }
  // what is behind one that could not be sent would overtake it
  const sent = (last.get(message.receiver) ?? Promise.resolve()).then(async () => {
    const { at, item: stored } = await insist(() => {
      if (uid !== da.uid) throw new CloudError('请先登陆!!!', 401)
      return call<Sent>('sendChat', message)
    })
    isOwnChange({ up_time: at })
    const shown = (friend.log as LogItem[]).find((one) => one.hasBeenSentId === item.hasBeenSentId)
    if (shown) Object.assign(shown, stored, { sendCol: null })
  })
  const end = () => {
    underWay.delete(item.hasBeenSentId)
    if (last.get(message.receiver) === sent) last.delete(message.receiver)
  }
  last.set(message.receiver, sent)
  sent.then(end, end)
  return sent
}

/** Where the answer is lost the same is asked again; a refusal is an answer. */
async function insist<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (const pause of PAUSES) {
    try {
      return await ask()
    } catch (error) {
      const isAnswer = !(error instanceof CloudError) || (error.status && error.status < 500)
      if (isAnswer || networkType() === 'none') throw error
      await new Promise<void>((resolve) => void later(pause, resolve))
    }
  }
  return ask()
}
