/** Help texts of a table, by kind of page. Everybody writes on the same ones, so what travels are changes. */

export interface HelpLine {
  text: string
  /** Everybody sees the line, not only the administrator. */
  show: boolean
  /** Only the administrator may change the line, and nobody delete it. */
  disabled: boolean
}

/** A line is known by its text: `was` is the one that its writer found, nothing for a new line; without a text it goes. */
export interface HelpChange extends Partial<HelpLine> {
  was?: string
}

const line = (text: string): HelpLine => ({ text, show: true, disabled: false })

/** What a table starts with that nobody has written about. */
export const firstLines = (kind: string): HelpLine[] => [
  line('长按顶部标题栏显示当前页帮助信息。'),
  line('点击顶部左1图标返回,左2图标返回主页,左3图标显示操作菜单,长按右1图标切换配置或搜索。'),
  line('点击漏斗进入高级筛选。'),
  ...(kind === 'List' ? [line('....')] : []),
]

/** What a writer has done to the lines that he found; those that he has left carry in `was` the text that they had. */
export function changesIn(found: HelpLine[], left: (HelpLine & { was?: string })[]): HelpChange[] {
  const before = new Map(found.map((one) => [one.text, one]))
  const isChanged = ({ was, text, show, disabled }: HelpChange) => {
    const one = before.get(was ?? '')
    return was === undefined || one?.text !== text || one?.show !== show || one?.disabled !== disabled
  }
  const gone = found.filter(({ text }) => !left.some(({ was }) => was === text))
  return [...gone.map(({ text }) => ({ was: text })), ...left.filter(isChanged)]
}

/**
 * What others have changed meanwhile stays: a line that is no longer found as it was is kept beside theirs. Changes that
 * come twice, since an answer got lost, change nothing more.
 */
export function applyHelp(lines: HelpLine[], changes: HelpChange[], byAdministrator: boolean): HelpLine[] {
  const after = lines.map((one) => ({ ...one }))
  for (const { was, text, show = true, disabled = false } of changes) {
    const flags = byAdministrator ? { show, disabled } : {}
    const placeOf = (wanted?: string) => after.findIndex((one) => one.text === wanted)
    const place = placeOf(was) < 0 ? placeOf(text) : placeOf(was)
    const found = after[place]
    if (found?.disabled && !byAdministrator) continue
    if (found && text === undefined) after.splice(place, 1)
    else if (found) Object.assign(found, { text }, flags)
    else if (text !== undefined) after.push({ ...line(text), ...flags })
  }
  return after
}
