/** What a callable function of the back end gets and gives. */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Caller } from '#cloud/caller/caller.ts'
import type { Callers } from '#cloud/account/callers.ts'
import type { Settings } from './settings.ts'
import type { Database } from './store/index.ts'

/** What all parts of the server work with. */
export interface Context {
  db: Database
  settings: Settings
  callers: Callers
}

export interface Call extends Context {
  /** The payload, as anybody may have sent it. */
  body: Record<string, any>
  me: Caller
  token: string
  /** The network address of the caller, as records keep it. */
  address: string
  /** Who has it: limits count him, and not his addresses. */
  network: string
  /** Ends the caller's turn early: to be called before another service is asked, which may take its time. */
  endTurn: () => void
}

/** Lies in `functions/` under the name by which it is called. A `Refusal` fails the call with its message. */
export type CloudFunction = (call: Call) => Promise<unknown>

/** Uploads and the message socket bring their own routes. */
export type Room = (server: FastifyInstance, context: Context) => void | Promise<void>

/** Who calls shows it in the head of his request. */
export const tokenOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  /^Bearer (\S{1,200})$/.exec(headers.authorization ?? '')?.[1] ?? ''
