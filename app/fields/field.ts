/**
 * Each folder here is a column type. A column names the folder in its `type`. `index.ts` describes the type by
 * `fieldType({ … })`, `Field.vue` is the control on forms, and `reading.ts` turns values into texts and back.
 */
import { defineComponent } from 'vue'
import type { Component, PropType } from 'vue'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { contains } from './conditions.ts'
import type { Condition } from './conditions.ts'

export interface FieldType {
  /** The type's name in the column designer, which offers only types with a `label`. No page opens the designer yet. */
  label?: string
  /** False if forms leave out columns of this type. Likewise, `search` is false if the search form leaves them out. */
  control: Component | false
  /** The control is as wide as the form, without a title in front. */
  untitled?: boolean
  hasClearButton?: boolean
  /** Records hold a number. If a check refuses it, the field becomes 0, and not empty. */
  numeric?: boolean
  /** Records hold a list. If one holds anything else, the form starts with an empty list. */
  isList?: boolean
  /** If the column names another table, the form finds the record whose name the user types, and stores its id. */
  looksUp?: boolean
  /**
   * What the form does half a second after a `change` (with `atOnce`, immediately), and when the user leaves the field.
   * "calculate" works out the amounts of the record. "valueCheck" does this too, and then checks the value.
   * In a sheet the user can type only into cells whose type has a `leave`. "blur" is a `leave` that does nothing.
   */
  reports?: { change?: 'calculate' | 'valueCheck'; leave?: 'valueCheck' | 'blur'; atOnce?: boolean }
  search: Component | false
  condition: Condition
}

/** Without a `condition` the type is searched like a text. */
export const fieldType = (type: Omit<FieldType, 'search' | 'condition'> & Partial<FieldType>): FieldType => ({
  search: false,
  condition: contains,
  ...type,
})

/** The requests of a control to its form, by `$emit('ask', operation, …)`, and the data that each brings. */
interface Operations {
  /** Asks for candidates that match the text, at most once a second while the user types. */
  inputChange: [text: string]
  /** Asks for more candidates when the user has scrolled to the last one. */
  pullInput: [textAndPage: [text: string, page: number]]
  /** The user adds a record that he has not found. */
  goToURL: []
  /** Opens the list from which the user picks one or several records. */
  goToSelect: []
  /** Opens a page of its own for the entries of a list. */
  goToSelArray: []
  /** `removeItem` and all operations below it are for the record's lines. Without a place it removes the last line. */
  removeItem: [place?: number]
  gotoAdd: []
  toDetailEdit: [place: number]
  paginationChange: [event: { current: number }]
  toDetailList: []
}

export type Operation = keyof Operations

/** For controls on forms, and in the bar of a sheet. They never write into the record themselves. */
export const FieldControl = defineComponent({
  props: {
    /** Old records can hold anything here. */
    value: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    record: { type: Object as PropType<Doc>, required: true },
    /** The page data, with the tables to which the record refers. */
    fa: { type: Object as PropType<PageData>, required: true },
    locked: Boolean,
    checkText: { type: Array as unknown as PropType<[string, string]>, default: () => ['是', '否'] },
    /** The form has filled in this number: the first digit that the user types replaces it. */
    replaceable: Boolean,
    focus: Boolean,
    /** The choices of a combo box. */
    candidates: { type: Array as PropType<unknown[]>, default: () => [] },
    /** The state of these choices: "loading", "failed", "more" (the server has further ones) or "noMore". */
    isLoad: { type: String, default: '' },
  },
  emits: {
    change: (_value: unknown) => true,
    leave: () => true,
    clear: () => true,
    ask: (_operation: Operation, ..._given: unknown[]) => true,
    /** The user has changed one part of a list element, such as the number of an identity card in a list of papers. */
    report: (_work: 'calculate', _list: unknown[], _changedField: string) => true,
  },
})

export const SearchControl = defineComponent({
  props: {
    /** In a range this is the lower bound, and `upTo` the upper one. */
    value: { type: null as unknown as PropType<any>, default: '' },
    upTo: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    disabled: Boolean,
    checkText: { type: Array as unknown as PropType<[string, string]>, default: () => ['是', '否'] },
  },
  emits: {
    change: (_value: unknown, _upTo?: unknown) => true,
    clear: () => true,
  },
})

export const FormAndSearchControl = defineComponent({
  inheritAttrs: false,
  props: {
    value: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    locked: Boolean,
    disabled: Boolean,
  },
  emits: ['change'],
})
