import type { ColorCard } from './colors.ts'

/** Part of the colour code, of the number or of the Lab values, capital letters as on the card. */
export const found = (cards: ColorCard[], text: string) =>
  cards.filter((card) => [card.colorCode, card.pantoneC, card.labValue].some((value) => value.includes(text)))
