import type { RequestOptions } from 'node:http'

/** `port` is the port of the server. Without a token the user is not signed in. */
type User = RequestOptions & { token?: string }

/** Waits for the whole answer, and returns only its status. A text is sent as it is, not as JSON. */
export function send(user: User, name: string, body: object | string): Promise<number>
/** Returns the answer, and fails if the server refuses the request. */
export function ask<Answer = any>(user: User, name: string, body: object | string): Promise<Answer>
