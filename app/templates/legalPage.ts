import type { Operator } from '#model/operator.ts'
import LegalPage from './LegalPage.vue'

export type Run = string | { text: string; bold?: boolean; href?: string }
/** An empty text is a blank line. */
export type Paragraph = string | Run[] | { runs: Run[]; align?: 'right'; indent?: string }

/** Writes a document with the name and address of the firm that runs the app. */
export type LegalText = (operator: Operator) => Paragraph[]

export const bold = (text: string): Run => ({ text, bold: true })
export const link = (text: string, href = text): Run => ({ text, href })

/** Puts a blank line between paragraphs. */
export const spaced = (paragraphs: Paragraph[]): Paragraph[] =>
  paragraphs.flatMap((one, at) => (at ? ['', one] : [one]))

export interface LegalSettings {
  text: LegalText
  /** The size of the letters, if it is not the usual one. */
  size?: string
  /** The title above the text, on pages whose bar has none. */
  title?: { text: string; size: string }
}

export const legalPage = (settings: LegalSettings) => ({ ...LegalPage, settings }) as typeof LegalPage
