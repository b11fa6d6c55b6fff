/** Android's users agree before the app does anything at all. Signing out, which empties the app's storage, asks nobody anew. */
import { createApp } from 'vue'
import type { Component } from 'vue'
import { ask, system } from './bridge.ts'

const GIVEN = 'consent'

export const needsConsent = () => system === 'android' && !localStorage.getItem(GIVEN)

/** Shows the question, over whatever is there, until its event `agreed`. */
export async function askConsent(question: Component) {
  const place = document.body.appendChild(document.createElement('div'))
  await new Promise<void>((resolve) => {
    const app = createApp(question, {
      onAgreed() {
        localStorage.setItem(GIVEN, '1')
        app.unmount()
        resolve()
      },
    })
    app.mount(place)
  })
  place.remove()
}

export const quit = () => void ask('App', 'exitApp')
