/** The devices that are connected now. Each server process holds some of them, so notices go through all processes. */
import type { Receiver } from '#model/socket.ts'
import type { Database } from '#cloud/store/index.ts'

export interface Connection {
  uid: string
  /** Identifies the sign-in with which the device has connected. */
  hash: string
  /** The device's name, and its system (`platform`). A print order names both, so that only this device gets it. */
  terminal: string
  platform: string
  send: (text: string) => void
}

export interface Notice {
  to: Pick<Receiver, 'uid'> & Partial<Receiver>
  text: string
  /** A second notice, which tells the sender that a device has got the first one. */
  receipt?: Notice
}

const NOTICES = 'notices'
const ALL_ENDED_WITHIN = 3000

export const sendNotices = (db: Database, ...notices: Notice[]) => db.notify(NOTICES, JSON.stringify(notices))

export class Connections {
  /** By user: the connections of his devices, each with the function that ends it. */
  #devices = new Map<string, Map<Connection, () => void>>()

  constructor(private db: Database) {}

  /** Begins to deliver the notices of all server processes. Returns the function that ends this. */
  listen = () =>
    this.db.listen(
      NOTICES,
      (text) => {
        for (const notice of JSON.parse(text) as Notice[]) this.#deliver(notice)
      },
      () => this.#endAll(),
    )

  add(connection: Connection, end: () => void): () => void {
    const userDevices = this.#devices.get(connection.uid) ?? new Map()
    this.#devices.set(connection.uid, userDevices.set(connection, end))
    return () => {
      userDevices.delete(connection)
      if (!userDevices.size && this.#devices.get(connection.uid) === userDevices) this.#devices.delete(connection.uid)
    }
  }

  /** Ends the connections of a user's devices on which he has signed out. */
  async endUnless(uid: string, mayStay: (connection: Connection) => Promise<boolean>) {
    for (const [connection, end] of [...(this.#devices.get(uid) ?? [])]) if (!(await mayStay(connection))) end()
  }

  /** Called after a database outage. All devices connect anew, at different moments, and ask for what they missed. */
  #endAll() {
    for (const userDevices of this.#devices.values())
      for (const end of userDevices.values()) setTimeout(end, Math.random() * ALL_ENDED_WITHIN).unref()
  }

  #deliver({ to, text, receipt }: Notice) {
    const reached = [...(this.#devices.get(to.uid)?.keys() ?? [])].filter(
      ({ terminal, platform }) =>
        (!to.terminal || to.terminal === terminal) && (!to.platform || to.platform === platform),
    )
    for (const connection of reached) connection.send(text)
    if (reached.length && receipt) void sendNotices(this.db, receipt).catch(() => {})
  }
}
