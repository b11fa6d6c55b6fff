/** What a component reports to its page: index, kind, payload, name. */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]
