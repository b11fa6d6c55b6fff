/** A print job as plain text: what it is, its head, and its lines in columns. */

/** The signs between rows and between cells: the app prints vouchers with the first two, sheets with the others. */
const forms = [
  { row: '€', cell: '￡' },
  { row: '@', cell: ';' },
]

export function asPaper(printContent: string): string {
  const [name = '', operator = '', head = '', lines = ''] = printContent.split('#')
  const form = forms.find(({ cell }) => lines.includes(cell)) ?? forms[0]!
  const table = (text: string) => (text ? text.split(form.row).map((row) => row.split(form.cell)) : [])
  const [titles = [], values = []] = table(head)
  return [
    `${name}  （${operator}）`,
    ...titles.map((title, at) => `${title}：${values[at] ?? ''}`),
    ...table(lines).map((cells) => cells.join(' | ')),
  ].join('\n')
}
