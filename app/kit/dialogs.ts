/** Short messages, questions and the waiting sign. */
import { closeToast, showDialog, showLoadingToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'

/** Nobody reads a line faster. */
const READ = 1000
/** What came before is out of date when so many messages have come since. */
const MOST = 4

/** Whoever taps a button again has seen the answer to his last tap: messages stand together within one answer. */
if (typeof document !== 'undefined')
  document.addEventListener('click', ({ target }) => (target as Element).closest('button') && forget(), true)

/** What appears in here is read out: the element must be there before its first words. */
let spoken: HTMLElement | undefined
function aloud() {
  if (typeof document === 'undefined' || spoken?.isConnected) return spoken
  spoken = document.createElement('div')
  spoken.setAttribute('aria-live', 'polite')
  document.body.append(spoken)
  return spoken
}
aloud()

function forget() {
  last = NOTHING
  unread = []
}

const NOTHING = { messages: [] as string[], readAt: 0 }
/** What stands there, when it can have been read, and what another message or the waiting sign has covered before. */
let last = NOTHING
let unread: string[] = []
/** A millisecond for every other message. */
let extra = 0

/** A message that takes the place of one that nobody can have read yet says both. */
export function toast(text: string, icon: 'none' | 'success' = 'none') {
  cover()
  const messages = [...new Set([...unread, text])].slice(-MOST)
  const lines = [...new Set(messages.join('\n').split('\n').filter(Boolean))]
  const message = lines.join('\n')
  clearTimeout(patience)
  shown = undefined
  unread = []
  last = { messages, readAt: Date.now() + READ * rowsOf(lines) }
  const type = icon === 'success' ? 'success' : 'text'
  // a message that comes again for just as long would go when the first one does
  extra = 1 - extra
  const duration = READ * (rowsOf(lines) + 1) + extra
  showToast({ message, type, teleport: aloud(), wordBreak: 'break-word', duration })
}

/** As many as a phone shows of them. */
const rowsOf = (lines: string[]) => lines.reduce((rows, line) => rows + Math.ceil(line.length / 16), 0)

function cover() {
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
  /** Words that are read one by one, below each other. */
  isList?: boolean
  /** What is gone for good after a yes: it stands below the question, and the button warns. */
  loses?: string
}

let asked: Promise<unknown> = Promise.resolve()

/**
 * Resolves true for the confirming button and false for the other. The back key answers nothing. A question that comes
 * while there is one waits for its answer.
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
    // under the waiting sign nothing can be tapped
    uncover()
    isAsking = true
    const answered = (isConfirmed?: boolean) => {
      isAsking = false
      removeEventListener('popstate', closed)
      // the work that has asked goes on
      if (waiting) uncover(waiting)
      resolve(isConfirmed)
    }
    // going back closes the dialog, which then says nothing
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
      // it would take Escape for the left button, which may do something
      keyboardEnabled: false,
    }).then(
      () => answered(true),
      () => answered(false),
    )
  })

/** Work that its user waits for. */
interface Wait {
  text: string
  left: () => void
  /** The work whose sign it has covered. */
  below?: Wait
  /** It is done, or its user has gone on with something else. */
  isOver: boolean
}

/** The work whose sign stands there. */
let shown: Wait | undefined

/** Tells the user how far the work is that he waits for. */
export type Say = (text?: string) => void

/**
 * Shows the waiting sign for as long as the work takes, so that its user does not begin it again; the work may `say` how
 * far it is. A user who has waited long enough goes on with something else: then `left` hears of it, and the work goes on
 * behind him without a sign.
 */
export async function waitFor<T>(
  work: Promise<T> | ((say: Say) => Promise<T>),
  text = '加载中...',
  left = () => {},
): Promise<T> {
  const wait: Wait = { text, left, below: shown, isOver: false }
  show(wait)
  const say = (said = text) => {
    wait.text = said
    if (!shown || shown === wait) show(wait)
  }
  try {
    return await (typeof work === 'function' ? work(say) : work)
  } finally {
    wait.isOver = true
    if (shown === wait) uncover(wait.below)
    else if (!shown) tellCovered()
  }
}

/** As a rule the answer is there before anybody wonders. */
const SOON = 400

/** Waits for something that is mostly there at once. Resolves nothing when the user goes on with something else. */
export function waitBriefly<T>(work: Promise<T>): Promise<T | undefined> {
  let leave = () => {}
  const left = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)))
  const answer = Promise.race([work, left])
  const timer = setTimeout(() => waitFor(answer, undefined, leave).catch(() => {}), SOON)
  return answer.finally(() => clearTimeout(timer))
}

/** The user goes on with something else than what the sign tells of. Answers whether it stood there. */
export function stopWaiting(): boolean {
  const waiting = shown
  uncover()
  for (let one = waiting; one; one = one.below) {
    if (!one.isOver) one.left()
    one.isOver = true
  }
  return Boolean(waiting)
}

/** After this time the sign offers a way out. */
const PATIENCE = 10_000
let patience: ReturnType<typeof setTimeout>

function show(wait: Wait) {
  if (isAsking || wait.isOver) return
  cover()
  shown = wait
  clearTimeout(patience)
  patience = setTimeout(offerWayOut, PATIENCE, wait)
  showLoadingToast({ message: wait.text, teleport: aloud(), duration: 0, forbidClick: true })
}

function offerWayOut(wait: Wait) {
  const onClose = () => void (shown === wait && stopWaiting())
  const message = `${wait.text}\n网络较慢，点这里先做别的`
  const ways = { forbidClick: false, overlay: true, overlayStyle: { background: 'transparent' }, closeOnClick: true }
  showLoadingToast({ message, teleport: aloud(), duration: 0, className: 'waits-long', ...ways, onClose })
}

/**
 * The sign makes room for that of the work below it, if that still goes on, or for a message that it had covered. A
 * message that has taken its place stays.
 */
function uncover(below?: Wait) {
  while (below?.isOver) below = below.below
  if (below) return show(below)
  clearTimeout(patience)
  if (shown) closeToast()
  shown = undefined
  tellCovered()
}

function tellCovered() {
  if (unread.length) toast(unread.join('\n'))
}
