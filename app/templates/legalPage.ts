import type { Operator } from '#model/operator.ts'
import LegalPage from './LegalPage.vue'

export type Run = string | { text: string; bold?: boolean; href?: string }
/** An empty text is a blank line. */
export type Paragraph = string | Run[] | { runs: Run[]; align?: 'right'; indent?: string }

/** What a document says, with the names and addresses of those who run the app. */
export type LegalText = (operator: Operator) => Paragraph[]

export const bold = (text: string): Run => ({ text, bold: true })
export const link = (text: string, href = text): Run => ({ text, href })

/** A blank line between every two paragraphs. */
export const spaced = (paragraphs: Paragraph[]): Paragraph[] =>
  paragraphs.flatMap((one, at) => (at ? ['', one] : [one]))

export interface LegalSettings {
  text: LegalText
  /** The size of the letters; without it the page's own. */
  size?: string
  /** Stands above the text where the page has no bar that names it. */
  title?: { text: string; size: string }
}

/** A page that shows a document of the app itself. */
export const legalPage = (settings: LegalSettings) => ({ ...LegalPage, settings }) as typeof LegalPage
