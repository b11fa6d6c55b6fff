import type { Doc, Projection } from '#model/request.ts'
import { expression, type Expression } from './expression.ts'
import { partsOf } from './path.ts'
import { Refusal } from './types.ts'

/** A request wants a field whole (1), not at all (0), only some of its inner fields, or a computed value instead. */
type Choice = 1 | 0 | Choices | Expression
type Choices = Map<string, Choice>

const isExpression = (choice: Choice): choice is Expression => typeof choice === 'object' && 'valueIn' in choice

interface Projector {
  (doc: Doc): Doc
  /** The fields to load from the database. Without this list the whole record is loaded. */
  needs?: string[]
  /** The same for the records that are joined as `field`. */
  needsIn?: (field: string) => string[] | undefined
  /** Computed fields copy values. With `copies: 3` the answer can be about three times as long as the record. */
  copies?: number
}

/** `{ name: 1, total: '$amount' }` returns only these two fields and `_id`. `{ log: 0 }` returns all except `log`. */
export function projector(projection: Projection | undefined): Projector {
  const choices = choicesIn(projection ?? {})
  const keepsId = choices.get('_id') !== 0
  const others = [...choices].filter(([field]) => field !== '_id')
  const selects = others.length
    ? others.some(([, choice]) => choice !== 0 && !onlyDrops(choice))
    : choices.get('_id') === 1
  if (keepsId && selects && !choices.has('_id')) choices.set('_id', 1)
  const project: Projector = droppedOnly(choices) ?? ((doc) => shape(doc, choices, selects, valuesFor(doc)) as Doc)
  if (computes(choices)) project.copies = JSON.stringify(projection).split('"$').length
  if (selects && [...choices.values()].every((choice) => choice === 1 || choice === 0)) {
    project.needs = [...choices].filter(([, choice]) => choice === 1).map(([field]) => field)
  }
  project.needsIn = (field) => {
    const inner = choices.get(field)
    if (!(inner instanceof Map) || [...inner.values()].some((choice) => choice !== 1)) return undefined
    // a computed value may be made from any field of the joined records
    return JSON.stringify(projection).includes(`"$${field}`) ? undefined : [...inner.keys()]
  }
  return project
}

/** Copies a record only if it has a dropped field. Most requests drop none, or one that few records have. */
function droppedOnly(choices: Choices): Projector | undefined {
  if ([...choices.values()].some((choice) => choice !== 0)) return
  const dropped = [...choices.keys()]
  return (doc) => {
    if (!dropped.some((field) => Object.hasOwn(doc, field))) return doc
    const copy = { ...doc }
    for (const field of dropped) delete copy[field]
    return copy
  }
}

function choicesIn(projection: Projection, depth = 0): Choices {
  if (depth > 8) throw new Refusal('返回字段嵌套过深', 400)
  const choices: Choices = new Map()
  for (const [path, value] of Object.entries(projection)) {
    const parts = partsOf(path)
    const last = parts.pop()!
    let inner = choices
    for (const part of parts) {
      const next = inner.get(part)
      inner.set(part, next instanceof Map ? next : new Map())
      inner = inner.get(part) as Choices
    }
    inner.set(last, choiceOf(value, depth))
  }
  return choices
}

function choiceOf(value: unknown, depth: number): Choice {
  if (value === 1 || value === true) return 1
  if (value === 0 || value === false) return 0
  const fields = typeof value === 'object' && value !== null && !Array.isArray(value) ? Object.keys(value) : []
  const chooses = fields.length > 0 && !fields.some((field) => field.startsWith('$'))
  return chooses ? choicesIn(value as Projection, depth + 1) : expression(value)
}

const onlyDrops = (choice: Choice): boolean =>
  choice === 0 || (choice instanceof Map && [...choice.values()].every(onlyDrops))

type Values = (expression: Expression) => unknown

/** Computes each value only once for a record, even if every element of a list in the record gets that value. */
function valuesFor(doc: Doc): Values {
  const computedValues = new Map<Expression, unknown>()
  return (expression) => {
    if (!computedValues.has(expression)) computedValues.set(expression, expression.valueIn(doc))
    return computedValues.get(expression)
  }
}

function shape(value: unknown, choices: Choices, selects: boolean, valueOf: Values): unknown {
  if (Array.isArray(value)) {
    return value.map((one) => shape(one, choices, selects, valueOf)).filter((one) => one !== undefined)
  }
  const source: Doc | undefined = typeof value === 'object' && value !== null ? value : undefined
  if (!source && !computes(choices)) return selects ? undefined : value
  const keptFields = Object.entries(source ?? {}).filter(
    ([field]) => choices.get(field) !== 0 && (!selects || choices.has(field)),
  )
  const chosenFields = [...choices].map(([field, choice]): [string, unknown] => {
    const inner = source && Object.hasOwn(source, field) ? source[field] : undefined
    if (choice === 0) return [field, undefined]
    if (choice === 1) return [field, inner]
    return [field, isExpression(choice) ? valueOf(choice) : shape(inner, choice, !onlyDrops(choice), valueOf)]
  })
  return Object.fromEntries([...keptFields, ...chosenFields].filter(([, one]) => one !== undefined))
}

const computes = (choices: Choices): boolean =>
  [...choices.values()].some((choice) => isExpression(choice) || (choice instanceof Map && computes(choice)))
