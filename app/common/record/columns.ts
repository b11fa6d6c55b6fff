import { idsOf } from '#model/check/record.ts'
import type { PageData } from '#app/common/data/com.ts'

export { idsOf, titlesOf } from '#model/check/record.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []

export const nameField = (fa: PageData): string => fa.nameColumn ?? idsOf(fa)[0]!

/** Dictation adds a full stop to a name: 白鹭茶行。 would be another customer than 白鹭茶行. */
export const withoutFullStop = (name: unknown) => (typeof name === 'string' ? name.replace(/。+$/, '') : name)
