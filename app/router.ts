/** Finds the file of a page. It is loaded when the user first opens the page. */
import type { Component } from 'vue'

type Load = () => Promise<Component>

/** All pages, without the descriptions, tests and parts beside them. One popup can also be opened as a page. */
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

export const pages = [...byRoute.keys()]

export const loadPage = (route: string) => byRoute.get(route)?.()

export const hasPage = (route: string) => byRoute.has(route)
