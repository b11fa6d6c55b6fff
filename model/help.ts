/** Help texts of a table, by kind of page. All users edit the same texts, so a phone sends only changes. */

export interface HelpLine {
  text: string
  /** Everybody sees the line, not only the administrator. */
  show: boolean
  /** Only the administrator may change the line. To delete it he unlocks it first. */
  disabled: boolean
}

/** `was` is the text that the user has found; a new line has none. Without `text` the line is deleted. */
export interface HelpChange extends Partial<HelpLine> {
  was?: string
}

const line = (text: string): HelpLine => ({ text, show: true, disabled: false })

/** The help texts of a table before any user has changed them. */
export const firstLines = (kind: string): HelpLine[] => [
  line('长按顶部标题栏显示当前页帮助信息。'),
  line('点击顶部左1图标返回,左2图标返回主页,左3图标显示操作菜单,长按右1图标切换配置或搜索。'),
  line('点击漏斗进入高级筛选。'),
  ...(kind === 'List' ? [line('....')] : []),
]

/** What a user has changed on the help form: `found` are the lines as it loaded them, `left` those that he saves. */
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
 * Other users' changes stay: where one has changed the same line meanwhile, both texts are kept. Changes that a phone
 * sends twice, since an answer got lost, are made once.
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
