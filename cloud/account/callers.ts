/** Finds the user of a sign-in token with his rights, which each server process remembers for a minute. */
import { now } from '#model/clock.ts'
import type { Datar, Doc } from '#model/request.ts'
import { REPLACES_KEY } from '#model/sign-in.ts'
import { loadCaller, VISITOR, type Caller } from '#cloud/caller/caller.ts'
import type { Settings } from '#cloud/settings.ts'
import type { Database } from '#cloud/store/index.ts'
import { accountOf, ACCOUNTS } from './session.ts'

const REMEMBERED_FOR = 60_000
const MOST_REMEMBERED = 2_000
/**
 * On this channel server processes tell each other whose rights or sign-ins have changed. They send the user's id, or
 * an empty text for all users.
 */
export const RIGHTS_CHANGED = 'rights'

export class Callers {
  #remembered = new Map<string, { caller: Promise<Caller>; until: number }>()

  constructor(
    private db: Database,
    private settings: Settings,
  ) {}

  /** Forgets users whose rights other server processes change, and all users when such news may be lost. */
  listen = () =>
    this.db.listen(
      RIGHTS_CHANGED,
      (uid) => this.#drop(uid),
      () => this.#drop(''),
    )

  byToken(token: string): Promise<Caller> {
    if (!token) return Promise.resolve(VISITOR)
    const remembered = this.#remembered.get(token)
    if (remembered && remembered.until > now()) return remembered.caller
    this.#remembered.delete(token)
    if (this.#remembered.size >= MOST_REMEMBERED) this.#remembered.delete(this.#remembered.keys().next().value!)
    const entry = { caller: this.#load(token), until: now() + REMEMBERED_FOR }
    this.#remembered.set(token, entry)
    entry.caller.catch(() => this.#remembered.get(token) === entry && this.#remembered.delete(token))
    return entry.caller
  }

  byId(uid: string): Promise<Caller> {
    const { administrator, demo, demoGroupId } = this.settings
    return loadCaller(this.db, uid, { administratorId: administrator.id, trialId: demo.id, demoGroupId })
  }

  /** Called when rights change or sign-ins are ended. Without a user all users' rights are loaded anew. */
  async forget(uid = '') {
    this.#drop(uid)
    await this.db.notify(RIGHTS_CHANGED, uid)
  }

  async forgetRightsAfter({ tbname, M_action, contentObj }: Datar, me: Caller) {
    if (tbname === 'T_staff' || tbname === 'T_position') await this.forget()
    if (tbname === 'T_group' && M_action === 'ShanChu') await this.forget()
    if (tbname === 'T_group' && M_action === 'TianJia') await this.forget(me.uid)
    const replaced = (contentObj as Doc | undefined)?.[REPLACES_KEY]
    if (tbname === ACCOUNTS) for (const uid of [me.uid, replaced]) if (uid) await this.forget(String(uid))
  }

  #drop(uid: string) {
    if (!uid) return this.#remembered.clear()
    // a token begins with the user's id
    for (const token of this.#remembered.keys()) if (token.startsWith(`${uid}.`)) this.#remembered.delete(token)
  }

  async #load(token: string): Promise<Caller> {
    const account = await accountOf(this.db, token)
    return account ? this.byId(account._id) : VISITOR
  }
}
