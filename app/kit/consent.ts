/** Android's users agree before the app does anything at all. Signing out, which empties the app's storage, asks nobody anew. */
import type { Component } from 'vue'
import { showQuestion } from './question.ts'
import { askPhone, system } from './bridge.ts'

const GIVEN = 'consent'

export const needsConsent = () => system === 'android' && !localStorage.getItem(GIVEN)

/** The only answer is a yes: whoever refuses leaves the app. */
export async function askConsent(question: Component) {
  await showQuestion(question)
  localStorage.setItem(GIVEN, '1')
}

export const quit = () => void askPhone('App', 'exitApp')
