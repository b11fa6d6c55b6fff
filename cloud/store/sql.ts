import type { Sql } from './types.ts'

/** SQL with its values; a piece inside a piece keeps its own. */
export function sql(text: TemplateStringsArray, ...values: unknown[]): Sql {
  return { text, values }
}
