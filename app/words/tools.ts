import type { Tool } from '#model/page.ts'

export type { Tool }

const tool = (comm: string, cnName: string): Tool => ({ comm, img: `${comm}.png`, cnName, check: false })

const TOOLS = {
  excelout: tool('excelout', '导出Excel'),
  excelin: tool('excelin', '导入Excel'),
  save: tool('save', '保存'),
  // the bar first asks the user for a printer, and then tells the page to print
  print: tool('getPrinting', '打印'),
  share: tool('share', '分享'),
  selectDelete: tool('selectDelete', '删除选中'),
  allDelete: tool('allDelete', '删除全部'),
}

type ToolName = keyof typeof TOOLS

/** Chooses the tools in the top bar's drawer. On most lists and forms `setPermission` then makes its own choice. */
export const tools = (...offered: ToolName[]) =>
  Object.fromEntries(
    Object.entries(TOOLS).map(([name, one]) => [name, { ...one, check: offered.includes(name as ToolName) }]),
  ) as Record<ToolName, Tool>
