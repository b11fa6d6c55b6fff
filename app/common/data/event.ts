export type MainEvent = [index: number, kind: string, payload: any, name?: any]
