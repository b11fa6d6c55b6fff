import { createApp } from 'vue'
import type { Component } from 'vue'

/** Asks the user a question, such as “camera or album?”. Its component lies over the page until it emits `answered`. */
export async function showQuestion<Answer>(question: Component): Promise<Answer> {
  const place = document.body.appendChild(document.createElement('div'))
  let end = () => {}
  const answer = await new Promise<Answer>((onAnswered) => {
    const app = createApp(question, { onAnswered })
    end = () => app.unmount()
    app.mount(place)
  })
  end()
  place.remove()
  return answer
}
