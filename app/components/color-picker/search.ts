import type { ColorCard } from './colors.ts'

/** Cards whose colour code, number or Lab values contain the text. Capital letters matter. */
export const findCards = (cards: ColorCard[], text: string) =>
  cards.filter((card) => [card.colorCode, card.pantoneC, card.labValue].some((value) => value.includes(text)))
