/** The column titles of a spreadsheet page. The user drags their edges to make columns wider. */
import type { Shown, Widths } from './widths.ts'

export const HEAD = 45 // the height of the titles in pixels

export class Titles {
  private readonly halves: [HTMLElement, HTMLElement]
  private drawn = 0

  /** `changed`: the user has dragged an edge; `fit`: he has double-clicked it. */
  constructor(
    holder: HTMLElement,
    private readonly widths: Widths,
    private readonly on: { changed: () => void; fit: (one: Shown) => void },
  ) {
    holder.insertAdjacentHTML(
      'beforeend',
      `<div class="sheet-titles" role="row">
        <div class="sheet-held" role="presentation"><div class="sheet-title sheet-corner" role="presentation"></div></div>
        <div class="sheet-others" role="presentation"></div>
      </div>`,
    )
    this.halves = [...holder.querySelector('.sheet-titles')!.children] as [HTMLElement, HTMLElement]
    this.draw()
  }

  /** New columns stand behind the others. */
  draw() {
    for (const one of this.widths.shown.slice(this.drawn)) this.halves[this.drawn++ ? 1 : 0].append(this.title(one))
  }

  private title(one: Shown) {
    const { ownerDocument } = this.halves[0]
    const title = ownerDocument.createElement('div')
    title.className = 'sheet-title'
    title.role = 'columnheader'
    title.dataset.x = String(one.x)
    title.append(ownerDocument.createElement('span'), this.edge(one, ownerDocument.createElement('i')))
    title.firstElementChild!.textContent = one.column.title
    return title
  }

  private edge(one: Shown, edge: HTMLElement) {
    let start = 0
    const stop = (event: Event) => event.stopPropagation()
    edge.addEventListener('pointerdown', (event) => {
      stop(event)
      edge.setPointerCapture(event.pointerId)
      start = one.width - event.clientX
    })
    edge.addEventListener('pointermove', ({ pointerId, clientX }) => {
      if (!edge.hasPointerCapture(pointerId)) return
      this.widths.set(one, start + clientX)
      this.on.changed()
    })
    // a touch on the edge must not select the column
    for (const name of ['mousedown', 'mouseup', 'click']) edge.addEventListener(name, stop)
    edge.addEventListener('dblclick', () => this.on.fit(one))
    return edge
  }
}
