/** Short messages that go by themselves, questions, and the sign "加载中..." under which the user waits. */
import { closeToast, showDialog, showLoadingToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'

/** The user needs so many milliseconds to read a line. */
const READ = 1000
/** If messages follow each other too quickly to be read, so many are shown together. */
const MOST_MESSAGES = 4

/** A user who taps a button again has read the messages that his last tap has brought: they are not repeated. */
if (typeof document !== 'undefined')
  document.addEventListener('click', ({ target }) => (target as Element).closest('button') && forgetMessages(), true)

/** Screen readers read out what appears in this element, which must be there before its first words. */
let spoken: HTMLElement | undefined
function placeReadAloud() {
  if (typeof document === 'undefined' || spoken?.isConnected) return spoken
  spoken = document.createElement('div')
  spoken.setAttribute('aria-live', 'polite')
  document.body.append(spoken)
  return spoken
}
placeReadAloud()

function forgetMessages() {
  last = NOTHING
  unread = []
}

const NOTHING = { messages: [] as string[], readAt: 0 }
/** `last`: the messages on the screen, and when the user will have read them. `unread`: those covered before that. */
let last = NOTHING
let unread: string[] = []
let extra = 0

/** Shows a message. If it covers one that the user cannot have read yet, it shows the text of both. */
export function toast(text: string, icon: 'none' | 'success' = 'none') {
  keepUnread()
  const messages = [...new Set([...unread, text])].slice(-MOST_MESSAGES)
  const lines = [...new Set(messages.join('\n').split('\n').filter(Boolean))]
  const message = lines.join('\n')
  clearTimeout(patience)
  shown = undefined
  unread = []
  last = { messages, readAt: Date.now() + READ * rowsOf(lines) }
  const type = icon === 'success' ? 'success' : 'text'
  // a repeated message would go when the first one does, unless its duration differs
  extra = 1 - extra
  const duration = READ * (rowsOf(lines) + 1) + extra
  showToast({ message, type, teleport: placeReadAloud(), wordBreak: 'break-word', duration })
}

/** How many rows these lines fill on a phone, with 16 letters in each. */
const rowsOf = (lines: string[]) => lines.reduce((rows, line) => rows + Math.ceil(line.length / 16), 0)

function keepUnread() {
  if (Date.now() < last.readAt) unread = last.messages
  last = NOTHING
}

export interface Question {
  title?: string
  content: string
  confirmText?: string
  cancelText?: string
  /** False leaves only the confirming button. */
  showCancel?: boolean
  /** The content is a list, with each item on a line of its own. */
  isList?: boolean
  /** What a yes deletes for good. It stands below the question, and the confirming button is red. */
  loses?: string
}

let asked: Promise<unknown> = Promise.resolve()

/**
 * Asks the user. Resolves true for the confirming button, false for the other one, and nothing if he goes back. A
 * second question waits until the first is answered.
 */
export function modal(question: Question): Promise<boolean | undefined> {
  const answer = asked.then(() => ask(question))
  asked = answer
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
    const waiting = shown
    // while the waiting sign is there, the user could not tap the question's buttons
    takeSignAway()
    isAsking = true
    const answered = (isConfirmed?: boolean) => {
      isAsking = false
      removeEventListener('popstate', closed)
      // the work that has asked the question goes on, and its waiting sign comes back
      if (waiting) takeSignAway(waiting)
      resolve(isConfirmed)
    }
    const closed = () => answered()
    addEventListener('popstate', closed)
    showDialog({
      title,
      message: loses ? `${content}\n${loses}` : content,
      className: isList ? 'is-list' : '',
      confirmButtonText: confirmText,
      ...(loses !== undefined && { confirmButtonColor: 'var(--red)' }),
      cancelButtonText: cancelText,
      showCancelButton: showCancel,
      // Escape would press the left button, which may do something
      keyboardEnabled: false,
    }).then(
      () => answered(true),
      () => answered(false),
    )
  })

/** Work that the user waits for. `left` is called if he goes on with something else. */
interface Wait {
  text: string
  left: () => void
  /** The earlier work whose sign is covered by this one's. */
  below?: Wait
  /** It is done, or the user has gone on with something else. */
  isOver: boolean
}

/** The work whose sign can be seen. */
let shown: Wait | undefined

/** Changes the words of the waiting sign; without a text the first ones come back. */
export type Say = (text?: string) => void

/**
 * Shows the waiting sign until the work is done. The work may `say` how far it is. If it takes long, the sign lets the
 * user go on with something else: `left` is called, and the work continues without a sign.
 */
export async function waitFor<T>(
  work: Promise<T> | ((say: Say) => Promise<T>),
  text = '加载中...',
  left = () => {},
): Promise<T> {
  const wait: Wait = { text, left, below: shown, isOver: false }
  showSign(wait)
  const say = (said = text) => {
    wait.text = said
    if (!shown || shown === wait) showSign(wait)
  }
  try {
    return await (typeof work === 'function' ? work(say) : work)
  } finally {
    wait.isOver = true
    if (shown === wait) takeSignAway(wait.below)
    else if (!shown) tellUnread()
  }
}

/** In so many milliseconds most answers are there, and a sign would only flicker. */
const SOON = 400

/** Shows the waiting sign only if the work takes longer. Resolves nothing if the user goes on with something else. */
export function waitBriefly<T>(work: Promise<T>): Promise<T | undefined> {
  let leave = () => {}
  const left = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)))
  const answer = Promise.race([work, left])
  const timer = setTimeout(() => waitFor(answer, undefined, leave).catch(() => {}), SOON)
  return answer.finally(() => clearTimeout(timer))
}

/** Takes the waiting sign away, since the user goes on with something else. Returns whether there was one. */
export function stopWaiting(): boolean {
  const waiting = shown
  takeSignAway()
  for (let one = waiting; one; one = one.below) {
    if (!one.isOver) one.left()
    one.isOver = true
  }
  return Boolean(waiting)
}

/** After so many milliseconds the user can tap the sign away and do something else. */
const PATIENCE = 10_000
let patience: ReturnType<typeof setTimeout>

function showSign(wait: Wait) {
  if (isAsking || wait.isOver) return
  keepUnread()
  shown = wait
  clearTimeout(patience)
  patience = setTimeout(offerWayOut, PATIENCE, wait)
  showLoadingToast({ message: wait.text, teleport: placeReadAloud(), duration: 0, forbidClick: true })
}

function offerWayOut(wait: Wait) {
  const onClose = () => void (shown === wait && stopWaiting())
  const message = `${wait.text}\n网络较慢，点这里先做别的`
  const ways = { forbidClick: false, overlay: true, overlayStyle: { background: 'transparent' }, closeOnClick: true }
  showLoadingToast({ message, teleport: placeReadAloud(), duration: 0, className: 'waits-long', ...ways, onClose })
}

/** Takes the sign away, or shows that of the work `below`. A message that the sign has covered comes back. */
function takeSignAway(below?: Wait) {
  while (below?.isOver) below = below.below
  if (below) return showSign(below)
  clearTimeout(patience)
  if (shown) closeToast()
  shown = undefined
  tellUnread()
}

function tellUnread() {
  if (unread.length) toast(unread.join('\n'))
}
