/** With these tools a test opens and saves vouchers, loses an answer, or makes the database fail. */
import type { Doc } from '#model/request.ts'
import { lateSaveKeys, CORRECTS_KEY } from '#model/request.ts'
import { bringUpToDate, prepareSave, type Save, type Saved } from '#model/voucher.ts'
import { find, type Database } from '#cloud/store/index.ts'
import type { testServer } from '#cloud/testing.ts'

export type World = Awaited<ReturnType<typeof testServer>>
export type Person = Awaited<ReturnType<World['person']>>

let keys = 0
const newKey = () => `key-${process.pid}-${++keys}`

export interface Form {
  record: Doc
  /** The last save, until the form gets its answer. */
  last?: Save & { asSent: Doc }
}

export class Office {
  constructor(
    readonly world: World,
    readonly person: Person,
    readonly gid: string,
  ) {}

  by = (person: Person) => new Office(this.world, person, this.gid)

  new = (record: Doc): Form => ({ record })

  /** Opens a stored voucher, its lines joined with the goods that they name. */
  async open(tbname: string, lineTable: string, itemTable: string, _id: string): Promise<Form> {
    const { db } = this.world
    const [record] = await find(db, tbname, { _id })
    const lines = (await find(db, lineTable, { sid: _id })).sort((a, b) => a.register_date - b.register_date)
    const items = await find(db, itemTable, { _id: { $in: lines.map(({ productId }) => productId) } })
    const detail = lines.map((line) => ({
      ...line,
      productId: structuredClone(items.find((one) => one._id === line.productId)) ?? line.productId,
    }))
    return { record: { ...record, detail } }
  }

  async askForLostAnswer(tbname: string, { record, last }: Form): Promise<Saved> {
    const saved: Saved = await this.send({ tbname, ...last, asks: true })
    bringUpToDate(record, last!.asSent, saved)
    record[CORRECTS_KEY] = [...lateSaveKeys(record), last!.saveKey]
    return saved
  }

  /** With `isLost` the answer does not reach the form. The form asks for it before its next save. */
  async save(tbname: string, form: Form, { isLost = false, agreed = [] as string[] } = {}): Promise<Saved> {
    if (form.last) await this.askForLostAnswer(tbname, form).catch(unlessNotStored)
    const { record } = form
    const save = prepareSave(record, newKey)
    form.last = { ...save, asSent: structuredClone(record) }
    const saved = (await this.send({ tbname, ...save, agreed })) as Saved
    if (isLost) return saved
    form.last = undefined
    bringUpToDate(record, record, saved)
    delete record[CORRECTS_KEY]
    return saved
  }

  /** Saves, and says yes to the server's questions. Returns the questions. */
  async saveAndAgree(tbname: string, form: Form): Promise<string[]> {
    const agree = await this.save(tbname, form).then(() => [], questionsIn)
    if (agree.length) await this.save(tbname, form, { agreed: agree })
    return agree
  }

  remove = (tbname: string, _id: string) => this.send({ tbname, mode: 'delete', record: { _id } })

  async send(request: Doc) {
    const { status, body } = await this.world.post('setSave', { gid: this.gid, ...request }, this.person.token)
    if (status !== 200) throw Object.assign(new Error(`${status} ${body.msg}`), { agree: body.agree })
    return body
  }
}

function questionsIn(error: { agree?: string[] }): string[] {
  if (!error.agree) throw error
  return error.agree
}

const NOT_STORED = '410'

function unlessNotStored(error: Error) {
  if (!error.message.startsWith(NOT_STORED)) throw error
}

/** Lets statements in transactions fail, about one in `oneIn`, until the test calls the returned function. */
export function cutOff(db: Database, { oneIn }: { oneIn: number }) {
  const whole = db.transaction
  db.transaction = (work) =>
    whole((tx) => {
      const cut: Database = {
        ...tx,
        query: (statement) => (Math.random() < 1 / oneIn ? Promise.reject(new Error('cut off')) : tx.query(statement)),
        transaction: (inner) => inner(cut),
      }
      return work(cut)
    })
  return () => void (db.transaction = whole)
}
