/** If a page forgets to give the bar its data, the title of the bar says so. */
import { com } from '#app/common/data/com.ts'
import type { PageData, Tool } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'

const entry = (comm: string, cnName: string, img = `${comm}.png`): Tool => ({ comm, img, cnName, check: false })

export function missingData(): PageData {
  const { excelout, save, print, share, selectDelete, allDelete } = deepCopy(com.tool) as Record<string, Tool>
  const excelin = entry('excelin', '导入Excel')
  const default1 = { ...entry('default1', '没有设定', 'gantanhao_h.png'), check: true }
  return {
    config: {
      ...com.config,
      title: "没有:fa='_data'",
      fontcolor: '#8a8a8a',
      rightIcon: 'gear-filled',
      share: false,
    },
    tool: { excelout, excelin, save, print, share, selectDelete, allDelete, default1 },
  } as unknown as PageData
}
