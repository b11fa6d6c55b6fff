/** What a component reports to its page: of which place, what has happened, and with what. */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]
