/** On Android the user must agree to the privacy policy before the app does anything. It asks until he has agreed. */
import type { Component } from 'vue'
import { showQuestion } from './question.ts'
import { askPhone, system } from './bridge.ts'

const CONSENT_KEY = 'consent'

export const needsConsent = () => system === 'android' && !localStorage.getItem(CONSENT_KEY)

/** The user can only agree, or leave the app. */
export async function askConsent(question: Component) {
  await showQuestion(question)
  localStorage.setItem(CONSENT_KEY, '1')
}

export const quit = () => void askPhone('App', 'exitApp')
