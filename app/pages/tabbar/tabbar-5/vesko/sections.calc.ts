/** The sections of the about page. The administrator arranges all but the first one. */
export interface Section {
  title: string
  content: string
}

const FIRST_MOVABLE = 1
const isMovable = (sections: Section[], place: number) => place >= FIRST_MOVABLE && place < sections.length

/** Moves a section one place up or down. Returns its new place, or a message for the user if it can't move that way. */
export function move(sections: Section[], place: number, way: -1 | 1): number | string {
  if (!isMovable(sections, place)) return place
  const other = place + way
  if (!isMovable(sections, other)) return way < 0 ? '已经处于置顶，无法上移' : '已经处于置底，无法下移'
  sections.splice(Math.min(place, other), 2, sections[Math.max(place, other)]!, sections[Math.min(place, other)]!)
  return other
}

export const add = (sections: Section[]) => void sections.push({ title: `标题${sections.length}`, content: '内容' })

/** Removes a section. Returns the place of the next one, which the page then selects, or -1 if there is none. */
export function remove(sections: Section[], place: number): number {
  if (isMovable(sections, place)) sections.splice(place, 1)
  return isMovable(sections, place) ? place : -1
}
