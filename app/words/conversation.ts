/** What the page of a chat keeps of it beside the description of its table. */
import type { Own } from '#model/page.ts'
import type { Doc } from '#model/request.ts'

export interface Conversation extends Typing, Speaking, Unread {
  /** The friend's row. */
  receipt: Doc
  /** What a long press on a message offers, and whether it does. */
  groupArr: MessageChoice[]
  po1Show: boolean
}

export interface MessageChoice {
  name: string
  /** "-1" for what is not there yet. */
  _id: string | number
  /** What is said afterwards. */
  content: string
}

interface Typing {
  chatType: 'voice' | 'keyboard'
  formData: { content: string; limit?: number }
  /** What else can be sent, and whether it is shown. */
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
  /** Where the finger came down. */
  PointY: number
}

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
