/** Android's users agree before the app does anything at all. Signing out, which empties the app's storage, asks nobody anew. */
import type { Component } from 'vue'
import { answerTo } from './answer.ts'
import { ask, system } from './bridge.ts'

const GIVEN = 'consent'

export const needsConsent = () => system === 'android' && !localStorage.getItem(GIVEN)

/** The only answer is a yes: whoever refuses leaves the app. */
export async function askConsent(question: Component) {
  await answerTo(question)
  localStorage.setItem(GIVEN, '1')
}

export const quit = () => void ask('App', 'exitApp')
