/** The top bar's tools on pages that bring their own, in the order in which the drawer shows them. */
const TOOLS = {
  excelout: '导出Excel',
  excelin: '导入Excel',
  save: '保存',
  print: '打印',
  share: '分享',
  selectDelete: '删除选中',
  allDelete: '删除全部',
}

type ToolName = keyof typeof TOOLS

export interface Tool {
  /** The command that a tap sends to the page. */
  comm: string
  img: string
  cnName: string
  /** The drawer offers the tool. */
  check: boolean
}

/** Choosing a printer comes before printing. */
const commandOf = (name: ToolName) => (name === 'print' ? 'getPrinting' : name)

export const tools = (...offered: ToolName[]) =>
  Object.fromEntries(
    (Object.keys(TOOLS) as ToolName[]).map((name) => {
      const comm = commandOf(name)
      return [name, { comm, img: `${comm}.png`, cnName: TOOLS[name], check: offered.includes(name) }]
    }),
  ) as Record<ToolName, Tool>
