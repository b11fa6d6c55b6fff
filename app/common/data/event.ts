/** A component tells its page the place of a column or line (-1: none), what the user has done there, and its data. */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]
