/** What a callable function of the back end is given, and what it returns. */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Caller } from '#cloud/caller/caller.ts'
import type { Callers } from '#cloud/account/callers.ts'
import type { Settings } from './settings.ts'
import type { Database } from './store/index.ts'

export interface Context {
  db: Database
  settings: Settings
  callers: Callers
}

export interface Call extends Context {
  /** The payload, unchecked: anybody may have sent it. */
  body: Record<string, any>
  me: Caller
  token: string
  /** The network address of the caller, as records keep it. */
  address: string
  /** The network behind the address: limits count all addresses of a home or an office as one. */
  network: string
  /** Lets the next caller in at once; a function calls it before it waits for another service. */
  endTurn: () => void
}

/** Its file in `functions/` has the name by which it is called. A `Refusal` fails the call with its message. */
export type CloudFunction = (call: Call) => Promise<unknown>

/** Uploads and the message socket add routes of their own. */
export type Room = (server: FastifyInstance, context: Context) => void | Promise<void>

/** The sign-in token, which the app sends in a header. */
export const tokenOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  /^Bearer (\S{1,200})$/.exec(headers.authorization ?? '')?.[1] ?? ''
