/** The data of the page of a chat. */
import type { Own } from '#model/page.ts'
import type { Doc } from '#model/request.ts'

export interface Conversation extends Typing, Speaking, OtherFields {
  /** The friend with whom the user talks. */
  receipt: Doc
  /** The menu of a message, which opens by a long press. */
  groupArr: MessageChoice[]
  po1Show: boolean
}

export interface MessageChoice {
  name: string
  _id: string | number
  /** What the user is told after the command. */
  content: string
}

interface Typing {
  chatType: 'voice' | 'keyboard'
  formData: { content: string; limit?: number }
  /** The buttons that the plus sign shows, such as 照片 for sending a picture. */
  funList: { img: string; title: string; uploadType: 'album' | 'camera' | 'files' }[]
  showFunBtn: boolean
}

interface Speaking {
  voiceTitle: string
  voiceIconText: string
  recording: boolean
  /** The user has lifted his finger. */
  isStopVoice: boolean
  voiceTime: number
  /** False once the finger has slid up far from `PointY`, where it has touched the talk button. */
  canSend: boolean
  PointY: number
}

/** Of these fields the page reads only `isLoad`, `limit` and `show`. */
type OtherFields = Own<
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
