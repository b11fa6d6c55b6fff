/** Who can be reached just now. Each server process knows its own sockets, and they pass the news on. */
import type { Receiver } from '#model/socket.ts'
import type { Database } from '#cloud/store/index.ts'

export interface Line {
  uid: string
  /** The session on which the line hangs. */
  hash: string
  terminal: string
  platform: string
  send: (text: string) => void
}

export interface News {
  to: Pick<Receiver, 'uid'> & Partial<Receiver>
  text: string
  /** What is told in turn once a device has been reached. */
  receipt?: News
}

const NOTICES = 'notices'
const RENEWED = 3000

/** Also for those who hold no lines themselves. */
export const tell = (db: Database, ...news: News[]) => db.notify(NOTICES, JSON.stringify(news))

export class Lines {
  #open = new Map<string, Map<Line, () => void>>()

  constructor(private db: Database) {}

  /** Hears what any process has to tell; resolves the way to stop. */
  listen = () =>
    this.db.listen(
      NOTICES,
      (text) => {
        for (const news of JSON.parse(text) as News[]) this.#deliver(news)
      },
      () => this.#renew(),
    )

  tell = (news: News) => tell(this.db, news)

  /** Returns how to forget the line again. */
  add(line: Line, end: () => void): () => void {
    const own = this.#open.get(line.uid) ?? new Map()
    this.#open.set(line.uid, own.set(line, end))
    return () => {
      own.delete(line)
      if (!own.size && this.#open.get(line.uid) === own) this.#open.delete(line.uid)
    }
  }

  /** Ends those of somebody's lines that may not go on. */
  async check(uid: string, mayGoOn: (line: Line) => Promise<boolean>) {
    for (const [line, end] of [...(this.#open.get(uid) ?? [])]) if (!(await mayGoOn(line))) end()
  }

  /** Whoever opens his line anew looks for what he has missed; not all of them at once. */
  #renew() {
    for (const lines of this.#open.values())
      for (const end of lines.values()) setTimeout(end, Math.random() * RENEWED).unref()
  }

  #deliver({ to, text, receipt }: News) {
    const reached = [...(this.#open.get(to.uid)?.keys() ?? [])].filter(
      ({ terminal, platform }) =>
        (!to.terminal || to.terminal === terminal) && (!to.platform || to.platform === platform),
    )
    for (const line of reached) line.send(text)
    if (reached.length && receipt) void this.tell(receipt).catch(() => {})
  }
}
