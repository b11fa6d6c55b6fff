/**
 * The column titles of a spreadsheet page. The first title stays in sight while the others scroll sideways.
 * The user drags the edge of a title to set the width of its column.
 */
import type { ShownColumn, Widths } from './widths.ts'

export const HEAD = 45 // the height of the titles in pixels

export class Titles {
  private readonly fixed: Element
  private readonly others: Element
  private drawnCount = 0

  /** `changed`: the user has dragged an edge; `fit`: he has double-clicked it. */
  constructor(
    holder: HTMLElement,
    private readonly widths: Widths,
    private readonly on: { changed: () => void; fit: (one: ShownColumn) => void },
  ) {
    holder.insertAdjacentHTML(
      'beforeend',
      `<div class="sheet-titles" role="row">
        <div class="sheet-fixed" role="presentation"><div class="sheet-title sheet-corner" role="presentation"></div></div>
        <div class="sheet-others" role="presentation"></div>
      </div>`,
    )
    this.fixed = holder.querySelector('.sheet-titles .sheet-fixed')!
    this.others = holder.querySelector('.sheet-titles .sheet-others')!
    this.draw()
  }

  draw() {
    const { shown } = this.widths
    for (const one of shown.slice(this.drawnCount))
      (one === shown[0] ? this.fixed : this.others).append(this.title(one))
    this.drawnCount = shown.length
  }

  private title(one: ShownColumn) {
    const { ownerDocument } = this.fixed
    const title = ownerDocument.createElement('div')
    title.className = 'sheet-title'
    title.role = 'columnheader'
    title.dataset.x = String(one.x)
    title.append(ownerDocument.createElement('span'), this.edge(one, ownerDocument.createElement('i')))
    title.firstElementChild!.textContent = one.column.title
    return title
  }

  private edge(one: ShownColumn, edge: HTMLElement) {
    let offset = 0
    const stop = (event: Event) => event.stopPropagation()
    edge.addEventListener('pointerdown', (event) => {
      stop(event)
      edge.setPointerCapture(event.pointerId)
      offset = one.width - event.clientX
    })
    edge.addEventListener('pointermove', ({ pointerId, clientX }) => {
      if (!edge.hasPointerCapture(pointerId)) return
      this.widths.drag(one, offset + clientX)
      this.on.changed()
    })
    // a touch on the edge must not select the column
    for (const name of ['mousedown', 'mouseup', 'click']) edge.addEventListener(name, stop)
    edge.addEventListener('dblclick', () => this.on.fit(one))
    return edge
  }
}
