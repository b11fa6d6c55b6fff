/** On Android the user must agree to the privacy policy before the app does anything. He is asked only once. */
import type { Component } from 'vue'
import { showQuestion } from './question.ts'
import { askPhone, system } from './bridge.ts'

const GIVEN = 'consent'

export const needsConsent = () => system === 'android' && !localStorage.getItem(GIVEN)

/** The user can only agree, or leave the app. */
export async function askConsent(question: Component) {
  await showQuestion(question)
  localStorage.setItem(GIVEN, '1')
}

export const quit = () => void askPhone('App', 'exitApp')
