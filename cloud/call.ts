/** The input of the functions that the app calls on the server, and of the parts that add routes. */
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
  /** The content of the request, unchecked. */
  body: Record<string, any>
  me: Caller
  token: string
  /** The network address of the caller, as records keep it. */
  address: string
  /** The network behind the address: limits count all addresses of a home or an office as one. */
  network: string
  /** Lets the caller's next request begin. A function calls this before it waits for the text message service. */
  endTurn: () => void
}

/** The app calls each function in `functions/` by its file's name. The user reads the text of a `Refusal`. */
export type CloudFunction = (call: Call) => Promise<unknown>

/** A part of the server that adds routes of its own: the uploads, or the message socket. */
export type ServerPart = (server: FastifyInstance, context: Context) => void | Promise<void>

export const tokenOf = ({ headers }: Pick<FastifyRequest, 'headers'>) =>
  /^Bearer (\S{1,200})$/.exec(headers.authorization ?? '')?.[1] ?? ''
