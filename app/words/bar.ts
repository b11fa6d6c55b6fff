/*
 * Builds a new settings object for a page's bar on each call, in which `differences` override the
 * usual values.
 */
import type { BarConfig } from '#model/page.ts'

export const barConfig = (differences: Partial<BarConfig> = {}): BarConfig => ({
  title: '请稍候...',
  bgcolor: '#61A706',
  rightIcon: '',
  img1: 'back.png',
  img2: 'index.png',
  img3: 'list.png',
  type: 1,
  transparent: true,
  linear: true,
  scrollMaxHeight: 200,
  placeholder: '请输入搜索内容',
  ...differences,
})
