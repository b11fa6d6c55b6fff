import type { Component } from 'vue'
import RecordCard from './record-card.vue'
import { variants } from './variants.ts'
import type { CardName } from './variants.ts'

/** Four cards from one component. `variants` names the colours of each, and which card it holds inside. */
export const cards = {} as Record<CardName, Component>

for (const name of Object.keys(variants) as CardName[]) cards[name] = { ...(RecordCard as Component), name }

export const { listCard, listCard1, listCard2, listCardE } = cards
