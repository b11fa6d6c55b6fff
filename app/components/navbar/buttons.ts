/** The icons on the right of the bar, and the names that screen readers say for all buttons of the bar. */
import checkboxFilled from '@tabler/icons/filled/square-check.svg?raw'
import list from '@tabler/icons/outline/list.svg?raw'
import search from '@tabler/icons/outline/search.svg?raw'
import gear from '@tabler/icons/outline/settings.svg?raw'
import checkbox from '@tabler/icons/outline/square-check.svg?raw'

export const icons: Record<string, string> = {
  search,
  list,
  checkbox,
  'checkbox-filled': checkboxFilled,
  'gear-filled': gear,
}

const names: Record<string, string> = {
  'back.png': '返回',
  'index.png': '主页',
  'list.png': '操作',
  'affirm.png': '确定',
  'toggle.png': '切换',
  'push.png': '加朋友',
  'read.png': '全部已阅',
  search: '搜索',
  list: '菜单',
  checkbox: '全选',
  'checkbox-filled': '取消全选',
  'gear-filled': '显示配置',
}

/** While the page is already closing, the bar ignores another tap on these buttons. */
export const leavesPage = (command: string) => ['back.png', 'index.png'].includes(command)

export const nameOf = (command: string) => names[command]
