/** Messages that vanish after some seconds, questions, and the sign "加载中..." under which the user waits. */
import { closeToast, showDialog, showLoadingToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'

const TIME_PER_LINE = 1000
const LETTERS_PER_ROW = 16
const MOST_TOGETHER = 4

/** A user who taps a button has read the messages on the screen: the next message is shown without them. */
if (typeof document !== 'undefined')
  document.addEventListener('click', ({ target }) => (target as Element).closest('button') && forgetMessages(), true)

/** Screen readers read out what appears in this element. It must be there before the first message. */
let liveRegion: HTMLElement | undefined
function placeReadAloud() {
  if (typeof document === 'undefined' || liveRegion?.isConnected) return liveRegion
  liveRegion = document.createElement('div')
  liveRegion.setAttribute('aria-live', 'polite')
  document.body.append(liveRegion)
  return liveRegion
}
placeReadAloud()

function forgetMessages() {
  onScreen = NOTHING
  unreadMessages = []
}

const NOTHING = { messages: [] as string[], readAt: 0 }
let onScreen = NOTHING
let unreadMessages: string[] = []
let extraMillisecond = 0

/** Shows a message. If it covers one that the user cannot have read yet, both are shown. */
export function toast(text: string, icon: 'none' | 'success' = 'none') {
  keepUnread()
  const messages = [...new Set([...unreadMessages, text])].slice(-MOST_TOGETHER)
  const lines = [...new Set(messages.join('\n').split('\n').filter(Boolean))]
  const message = lines.join('\n')
  clearTimeout(wayOutTimer)
  shownWait = undefined
  unreadMessages = []
  onScreen = { messages, readAt: Date.now() + TIME_PER_LINE * rowsOf(lines) }
  const type = icon === 'success' ? 'success' : 'text'
  // Vant closes a repeated message too early, unless its duration has changed. One millisecond is enough.
  extraMillisecond = 1 - extraMillisecond
  const duration = TIME_PER_LINE * (rowsOf(lines) + 1) + extraMillisecond
  showToast({ message, type, teleport: placeReadAloud(), wordBreak: 'break-word', duration })
}

const rowsOf = (lines: string[]) => lines.reduce((rows, line) => rows + Math.ceil(line.length / LETTERS_PER_ROW), 0)

function keepUnread() {
  if (Date.now() < onScreen.readAt) unreadMessages = onScreen.messages
  onScreen = NOTHING
}

export interface Question {
  title?: string
  content: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  isList?: boolean
  /** What the user would delete for good, in words, or `true`. The dialog shows the words, and a red button. */
  loses?: string | true
}

let lastAnswer: Promise<unknown> = Promise.resolve()

/** Asks the user, once he has answered earlier questions. Returns true or false, and undefined if he goes back. */
export function modal(question: Question): Promise<boolean | undefined> {
  const answer = lastAnswer.then(() => ask(question))
  lastAnswer = answer
  return answer
}

let isAsking = false

const ask = ({
  title,
  content,
  confirmText = '确定',
  cancelText = '取消',
  showCancel = true,
  isList,
  loses,
}: Question) =>
  new Promise<boolean | undefined>((resolve) => {
    const currentWait = shownWait
    // while the waiting sign is there, the user could not tap the question's buttons
    takeSignAway()
    isAsking = true
    const answered = (isConfirmed?: boolean) => {
      isAsking = false
      removeEventListener('popstate', closed)
      // the work that asked the question goes on
      if (currentWait) bringSignBack(currentWait)
      resolve(isConfirmed)
    }
    const closed = () => answered()
    addEventListener('popstate', closed)
    showDialog({
      title,
      message: loses && loses !== true ? `${content}\n${loses}` : content,
      className: isList ? 'is-list' : '',
      confirmButtonText: confirmText,
      ...(loses !== undefined && { confirmButtonColor: 'var(--red)' }),
      cancelButtonText: cancelText,
      showCancelButton: showCancel,
      // Escape would press the left button, which starts something in some questions
      keyboardEnabled: false,
    }).then(
      () => answered(true),
      () => answered(false),
    )
  })

/** The user waits for work. He may stop waiting (`onLeave`) and do something else: the work then goes on. */
interface Wait {
  text: string
  onLeave: () => void
  /** Earlier work, whose sign is covered by the sign of this work. */
  below?: Wait
  isOver: boolean
}

let shownWait: Wait | undefined

/** Changes the text of the waiting sign, to say how far an upload is. Without `text`, the first text comes back. */
export type Say = (text?: string) => void

/** Shows the waiting sign until the work is done, or until the user taps it away: he can do so after ten seconds. */
export async function waitFor<T>(
  work: Promise<T> | ((say: Say) => Promise<T>),
  text = '加载中...',
  onLeave = () => {},
): Promise<T> {
  const wait: Wait = { text, onLeave, below: shownWait, isOver: false }
  showSign(wait)
  const say = (said = text) => {
    wait.text = said
    if (!shownWait || shownWait === wait) showSign(wait)
  }
  try {
    return await (typeof work === 'function' ? work(say) : work)
  } finally {
    wait.isOver = true
    if (shownWait === wait) bringSignBack(wait.below)
    else if (!shownWait) showCoveredMessages()
  }
}

const SIGN_AFTER = 400

/** Shows the waiting sign only for slow work, so that it does not flicker. Undefined if the user no longer waits. */
export function waitBriefly<T>(work: Promise<T>): Promise<T | undefined> {
  let leave = () => {}
  const userLeaves = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)))
  const answer = Promise.race([work, userLeaves])
  const timer = setTimeout(() => waitFor(answer, undefined, leave).catch(() => {}), SIGN_AFTER)
  return answer.finally(() => clearTimeout(timer))
}

/** The user goes back, or taps the sign away: he no longer waits. Returns whether there was a waiting sign. */
export function stopWaiting(): boolean {
  const currentWait = shownWait
  takeSignAway()
  for (let one = currentWait; one; one = one.below) {
    if (!one.isOver) one.onLeave()
    one.isOver = true
  }
  return Boolean(currentWait)
}

const WAY_OUT_AFTER = 10_000
let wayOutTimer: ReturnType<typeof setTimeout>

function showSign(wait: Wait) {
  if (isAsking || wait.isOver) return
  keepUnread()
  shownWait = wait
  clearTimeout(wayOutTimer)
  wayOutTimer = setTimeout(offerWayOut, WAY_OUT_AFTER, wait)
  showLoadingToast({ message: wait.text, teleport: placeReadAloud(), duration: 0, forbidClick: true })
}

function offerWayOut(wait: Wait) {
  const onClose = () => void (shownWait === wait && stopWaiting())
  const message = `${wait.text}\n网络较慢，点这里先做别的`
  const ways = { forbidClick: false, overlay: true, overlayStyle: { background: 'transparent' }, closeOnClick: true }
  showLoadingToast({ message, teleport: placeReadAloud(), duration: 0, className: 'waits-long', ...ways, onClose })
}

/** Shows the sign of earlier work that still goes on. If there is none, the sign goes away. */
function bringSignBack(earlier?: Wait) {
  while (earlier?.isOver) earlier = earlier.below
  if (earlier) showSign(earlier)
  else takeSignAway()
}

function takeSignAway() {
  clearTimeout(wayOutTimer)
  if (shownWait) closeToast()
  shownWait = undefined
  showCoveredMessages()
}

function showCoveredMessages() {
  if (unreadMessages.length) toast(unreadMessages.join('\n'))
}
