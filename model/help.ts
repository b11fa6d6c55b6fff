/** Help texts for the pages of a table. Two users can edit them at the same time: phones send only changed lines. */

export interface HelpLine {
  text: string
  /** All users see the line, not only the administrator. */
  show: boolean
  /** Only the administrator may change the line. To delete it he unlocks it first. */
  disabled: boolean
}

/** `was` is the text before the change; a new line has none. Without `text` the line is deleted. */
export interface HelpChange extends Partial<HelpLine> {
  was?: string
}

const line = (text: string): HelpLine => ({ text, show: true, disabled: false })

export const defaultHelp = (kindOfPage: string): HelpLine[] => [
  line('长按顶部标题栏显示当前页帮助信息。'),
  line('点击顶部左1图标返回,左2图标返回主页,左3图标显示操作菜单,长按右1图标切换配置或搜索。'),
  line('点击漏斗进入高级筛选。'),
  ...(kindOfPage === 'List' ? [line('....')] : []),
]

export function changesIn(loaded: HelpLine[], saved: (HelpLine & { was?: string })[]): HelpChange[] {
  const loadedLines = new Map(loaded.map((one) => [one.text, one]))
  const isChanged = ({ was, text, show, disabled }: HelpChange) => {
    const one = loadedLines.get(was ?? '')
    return was === undefined || one?.text !== text || one?.show !== show || one?.disabled !== disabled
  }
  const deletedLines = loaded.filter(({ text }) => !saved.some(({ was }) => was === text))
  return [...deletedLines.map(({ text }) => ({ was: text })), ...saved.filter(isChanged)]
}

/** Keeps both texts when two users have changed a line. Changes that a phone sends again are made only once. */
export function applyHelp(lines: HelpLine[], changes: HelpChange[], byAdministrator: boolean): HelpLine[] {
  const newLines = lines.map((one) => ({ ...one }))
  for (const { was, text, show = true, disabled = false } of changes) {
    const flags = byAdministrator ? { show, disabled } : {}
    const placeOf = (wanted?: string) => newLines.findIndex((one) => one.text === wanted)
    const place = placeOf(was) < 0 ? placeOf(text) : placeOf(was)
    const oldLine = newLines[place]
    if (oldLine?.disabled && !byAdministrator) continue
    if (oldLine && text === undefined) newLines.splice(place, 1)
    else if (oldLine) Object.assign(oldLine, { text }, flags)
    else if (text !== undefined) newLines.push({ ...line(text), ...flags })
  }
  return newLines
}
