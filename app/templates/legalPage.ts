import type { Operator } from '#model/operator.ts'
import LegalPage from './LegalPage.vue'

export type Piece = string | { text: string; bold?: boolean; href?: string }
/** An empty text is a blank line. */
export type Paragraph = string | Piece[] | { pieces: Piece[]; align?: 'right'; indent?: string }

/** Each legal text names the firm that runs the app, and where to find it. */
export type LegalText = (operator: Operator) => Paragraph[]

export const bold = (text: string): Piece => ({ text, bold: true })
export const link = (text: string, href = text): Piece => ({ text, href })

export const withBlankLines = (paragraphs: Paragraph[]): Paragraph[] =>
  paragraphs.flatMap((one, at) => (at ? ['', one] : [one]))

export interface LegalSettings {
  text: LegalText
  size?: string
  /** For pages without a bar. */
  title?: { text: string; size: string }
}

export const legalPage = (settings: LegalSettings) => ({ ...LegalPage, settings }) as typeof LegalPage
