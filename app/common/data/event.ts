/**
 * Tells a page or a component what the user has done. `index` is the place of the column or line, or -1. `payload` is
 * usually the record, and `name` the field.
 */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]
