/** What a component tells its page: the place of the column, what has happened, and the data for it. */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]
