/** What the page of a chat keeps in its data, beside the description of its table. */
import type { Own } from '#model/page.ts'
import type { Doc } from '#model/request.ts'

export interface Conversation extends Typing, Speaking, Unread {
  /** The record of the friend with whom the user talks. */
  receipt: Doc
  /** The menu of a message that the user has pressed long, and whether it is open. */
  groupArr: MessageChoice[]
  po1Show: boolean
}

export interface MessageChoice {
  name: string
  /** "-1" for a command that does nothing yet. */
  _id: string | number
  /** The message that the user sees after the command. */
  content: string
}

interface Typing {
  chatType: 'voice' | 'keyboard'
  formData: { content: string; limit?: number }
  /** What the user can send beside texts and recordings, and whether the panel with these is open. */
  funList: { img: string; title: string; uploadType: 'album' | 'camera' | 'files' }[]
  showFunBtn: boolean
}

interface Speaking {
  voiceTitle: string
  voiceIconText: string
  recording: boolean
  isStopVoice: boolean
  /** Seconds. */
  voiceTime: number
  canSend: boolean
  /** Where the finger has touched the talk button: sliding up from there drops the recording. */
  PointY: number
}

/** Further fields of the page's data, of which the page reads only `isLoad`, `limit` and `show`. */
type Unread = Own<
  | 'userInfo'
  | 'types'
  | 'isLoad'
  | 'limit'
  | 'show'
  | 'msgData'
  | 'sk'
  | 'rec'
  | 'loadingSend'
  | 'imgHeight'
  | 'ind'
  | 'scrollTop'
  | 'Recorder'
  | 'Audio'
  | 'voiceInterval'
  | 'AudioExam'
>
