/** Short messages, questions and the waiting sign. */
import { closeToast, showDialog, showLoadingToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'

let isWaiting = false

export function toast(text: string, icon: 'none' | 'success' = 'none') {
  isWaiting = false
  showToast({ message: text, type: icon === 'success' ? 'success' : 'text', wordBreak: 'break-word' })
}

export interface Question {
  title?: string
  content: string
  confirmText?: string
  cancelText?: string
  /** False leaves only the confirming button. */
  showCancel?: boolean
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

const ask = ({ title, content, confirmText = '确定', cancelText = '取消', showCancel = true }: Question) =>
  new Promise<boolean>((resolve) => {
    const answered = (isConfirmed: boolean) => {
      removeEventListener('popstate', closed)
      resolve(isConfirmed)
    }
    // going back closes the dialog, which then gives no answer
    const closed = () => answered(false)
    addEventListener('popstate', closed)
    showDialog({
      title,
      message: content,
      confirmButtonText: confirmText,
      cancelButtonText: cancelText,
      showCancelButton: showCancel,
    }).then(() => answered(true), closed)
  })

/** Stays until `hideLoading`. */
export const loading = (text = '加载中...') => {
  isWaiting = true
  showLoadingToast({ message: text, duration: 0, forbidClick: true })
}

/** A message that has taken the sign's place stays. */
export function hideLoading() {
  if (isWaiting) closeToast()
  isWaiting = false
}

/** Shows the sign for as long as the work takes, so that nobody begins it a second time. */
export async function waitFor<T>(work: Promise<T>, text?: string): Promise<T> {
  loading(text)
  try {
    return await work
  } finally {
    hideLoading()
  }
}
