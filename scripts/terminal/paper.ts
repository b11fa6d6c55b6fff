/** A print job as plain text: what it is, its head, and its lines in columns. */

/** These signs separate the rows of a print job, and the cells of a row. Spreadsheet pages use the second pair. */
const signPairs = [
  { row: '€', cell: '￡' },
  { row: '@', cell: ';' },
]

export function asPaper(printContent: string): string {
  const [name = '', operator = '', head = '', lines = ''] = printContent.split('#')
  const signs = signPairs.find(({ cell }) => lines.includes(cell)) ?? signPairs[0]!
  const table = (text: string) => (text ? text.split(signs.row).map((row) => row.split(signs.cell)) : [])
  const [titles = [], values = []] = table(head)
  return [
    `${name}  （${operator}）`,
    ...titles.map((title, at) => `${title}：${values[at] ?? ''}`),
    ...table(lines).map((cells) => cells.join(' | ')),
  ].join('\n')
}
