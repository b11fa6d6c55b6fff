/** Finds the file of a page, which is loaded when the page is first opened. */
import type { Component } from 'vue'

type Load = () => Promise<Component>

/** All pages, without the descriptions, tests and parts that stand beside them. */
const files = import.meta.glob<Component>(
  [
    '/app/pages/**/*.{ts,vue}',
    '/app/components/share-master/share-master.vue',
    '!**/data.ts',
    '!**/*.*.ts',
    '!/app/pages/**/*-master.vue',
  ],
  { import: 'default' },
)

const byRoute = new Map<string, Load>(
  Object.entries(files).map(([file, load]) => [file.replace(/^\/app\/|\.(ts|vue)$/g, ''), load as Load]),
)

/** The paths of all pages, without a leading slash. */
export const pages = [...byRoute.keys()]

export const loadPage = (route: string) => byRoute.get(route)?.()

export const hasPage = (route: string) => byRoute.has(route)
