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

let isWaiting = false
const NOTHING = { messages: [] as string[], readAt: 0 }
/** What stands there, when it can have been read, and what another message or the waiting sign has covered before. */
let last = NOTHING
let unread: string[] = []

/** A message that takes the place of one that nobody can have read yet says both. */
export function toast(text: string, icon: 'none' | 'success' = 'none') {
  cover()
  const messages = [...new Set([...unread, text])].slice(-MOST)
  const lines = [...new Set(messages.join('\n').split('\n').filter(Boolean))]
  const message = lines.join('\n')
  clearTimeout(patience)
  isWaiting = false
  unread = []
  last = { messages, readAt: Date.now() + READ * rowsOf(lines) }
  const type = icon === 'success' ? 'success' : 'text'
  showToast({ message, type, teleport: aloud(), wordBreak: 'break-word', duration: READ * (rowsOf(lines) + 1) })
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
 * Resolves true for the confirming button, false for the other and for the back key. A question that comes while there
 * is one waits for its answer.
 */
export function modal(question: Question): Promise<boolean> {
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
  new Promise<boolean>((resolve) => {
    // under the waiting sign nothing can be tapped
    hideLoading()
    isAsking = true
    const answered = (isConfirmed: boolean) => {
      isAsking = false
      removeEventListener('popstate', closed)
      resolve(isConfirmed)
    }
    // going back closes the dialog, which then gives no answer
    const closed = () => answered(false)
    addEventListener('popstate', closed)
    showDialog({
      title,
      message: loses ? `${content}\n${loses}` : content,
      className: isList ? 'is-list' : '',
      confirmButtonText: confirmText,
      ...(loses !== undefined && { confirmButtonColor: 'var(--red)' }),
      cancelButtonText: cancelText,
      showCancelButton: showCancel,
    }).then(() => answered(true), closed)
  })

/** So long nobody should have to look at the sign without a way out. */
const PATIENCE = 10_000
let patience: ReturnType<typeof setTimeout>

/**
 * Stays until `hideLoading`, or until its user has waited long enough and goes on with something else: then `left` hears
 * of it, and the work goes on behind him.
 */
export function loading(text = '加载中...', left = () => {}) {
  cover()
  isWaiting = true
  clearTimeout(patience)
  patience = setTimeout(offerWayOut, PATIENCE, text, left)
  showLoadingToast({ message: text, teleport: aloud(), duration: 0, forbidClick: true })
}

function offerWayOut(text: string, left: () => void) {
  const onClose = () => {
    if (!isWaiting) return
    isWaiting = false
    left()
  }
  const message = `${text}\n网络较慢，点这里先做别的`
  const ways = { forbidClick: false, overlay: true, overlayStyle: { background: 'transparent' }, closeOnClick: true }
  showLoadingToast({ message, teleport: aloud(), duration: 0, className: 'waits-long', ...ways, onClose })
}

/** A message that has taken the sign's place stays; one that it had covered comes back. Answers whether it stood there. */
export function hideLoading(): boolean {
  clearTimeout(patience)
  const wasWaiting = isWaiting
  isWaiting = false
  if (wasWaiting) closeToast()
  tellCovered()
  return wasWaiting
}

function tellCovered() {
  if (unread.length) toast(unread.join('\n'))
}

/**
 * Whoever has gone on with something else, or has a question to answer, is not stopped by the next step of the work that
 * he has left, nor does its end take away the sign of what he does now.
 */
export function progressSign(left = () => {}) {
  let isLeft = false
  const leave = () => {
    isLeft = true
    left()
  }
  return {
    show: (text?: string) => void (isLeft || isAsking || loading(text, leave)),
    hide() {
      if (!isLeft) hideLoading()
      else if (!isWaiting) tellCovered()
    },
  }
}

/** Shows the sign for as long as the work takes, so that nobody begins it a second time. */
export async function waitFor<T>(work: Promise<T>, text?: string, left?: () => void): Promise<T> {
  const sign = progressSign(left)
  sign.show(text)
  try {
    return await work
  } finally {
    sign.hide()
  }
}
