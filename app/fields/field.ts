/**
 * A column type is a folder beside this file, named as columns name it in their `type`. The folder holds:
 *
 * - `index.ts`: what the whole app must know of the type, as its default export, made with `fieldType({ … })`:
 *   its name, its controls, what it reports when it changes, how a search filters by it;
 * - its control on a record's form (`Field.vue`), which extends `FieldControl` below;
 * - its control in the search form, when the one of another type will not do; it extends `SearchControl`. A control
 *   that serves both extends `SharedControl`, and `sharedSearch` takes it into the search form.
 *
 * Nothing else lists the types: a new folder is a new type. What is heavy to load (a colour chart, a list of regions)
 * comes in by `lazily`, so that forms without it do not wait.
 */
import { defineComponent } from 'vue'
import type { Component, PropType } from 'vue'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { contains } from './conditions.ts'
import type { Condition } from './conditions.ts'

export interface FieldType {
  /** Its name in the column designer, which does not offer types without one. */
  label?: string
  /** The control on a record's form. False: the form has no row for it. */
  control: Component | false
  /** The control is as wide as the form, and no title stands before it. */
  untitled?: boolean
  /** While the field holds something, an icon behind the control empties it. */
  clearable?: boolean
  /** Records hold a number. When a check refuses it, the field becomes 0, and not empty. */
  numeric?: boolean
  /** Records hold a list. When a form opens, any other value becomes an empty one. */
  isList?: boolean
  /** The form looks up in another table what the user has typed, and stores the id of the record that he means. */
  looksUp?: boolean
  /**
   * What the page is told half a second after a change, or `atOnce`, and when the user leaves the field: at "calculate"
   * it reckons the amounts anew, at "valueCheck" it also checks the value. At "blur" it does nothing.
   */
  reports?: { change?: 'calculate' | 'valueCheck'; leave?: 'valueCheck' | 'blur'; atOnce?: boolean }
  /** The control in the search form. False: the search form has no such field. */
  search: Component | false
  /** The server's filter for what the user has entered there. */
  condition: Condition
}

/** A type is searched like a text unless it says otherwise. */
export const fieldType = (type: Omit<FieldType, 'search' | 'condition'> & Partial<FieldType>): FieldType => ({
  search: false,
  condition: contains,
  ...type,
})

/**
 * What a control may ask of the form it stands on, by `$emit('ask', operation, …)`. The form knows the column.
 *
 * - combo boxes: `inputChange` (text: look it up), `pullInput` ([text, page]: more of it), `goToURL` (add the missing
 *   record). They `change` the field with every key, so that saving never misses one, and ask only now and then;
 * - pickers: `goToSelect` (one or several records, as the type says), `goToSelArray` (the list on its own page);
 * - lines: `gotoAdd`, `toDetailEdit` (the line's place in the record), `removeItem` (its place; none: the last line),
 *   `paginationChange` (the pager's event), `toDetailList`. `shownLines` gives the lines of the page shown.
 */
export type Operation =
  | 'inputChange'
  | 'pullInput'
  | 'goToURL'
  | 'goToSelect'
  | 'goToSelArray'
  | 'gotoAdd'
  | 'toDetailEdit'
  | 'removeItem'
  | 'paginationChange'
  | 'toDetailList'

/** The props and events of every control on a form. The control never writes into the record itself. */
export const FieldControl = defineComponent({
  props: {
    /** Old records may hold anything here. */
    value: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    record: { type: Object as PropType<Doc>, required: true },
    /** The page's data, with the tables that the record refers to. */
    fa: { type: Object as PropType<PageData>, required: true },
    locked: Boolean,
    /** The words beside a tick, when it is set and when it is not. */
    checkText: { type: Array as unknown as PropType<[string, string]>, default: () => ['是', '否'] },
    /** The first digit that the user types replaces the number: the form has filled it in, not he. */
    replaceable: Boolean,
    /** The control takes the focus when the form opens. */
    focus: Boolean,
    /** What a combo box offers the user, and the state of that list: "loading", "failed", "more" or "noMore". */
    candidates: { type: Array as PropType<unknown[]>, default: () => [] },
    isLoad: { type: String, default: '' },
  },
  emits: {
    /** The field's new value. The form stores it and reports what the type says. */
    change: (_value: unknown) => true,
    /** The user has left the control. */
    leave: () => true,
    /** The user has emptied the field by the control's own button. */
    clear: () => true,
    ask: (_operation: Operation, ..._given: unknown[]) => true,
    /** Tells the page of a change that the type's `reports` does not cover: in one field of a list's element. */
    report: (_kind: string, _payload: unknown, _name: string) => true,
  },
})

/** The props and events of every control in the search form. */
export const SearchControl = defineComponent({
  props: {
    /** What the user searches for. In a range it is the lower bound, and `upTo` the upper one. */
    value: { type: null as unknown as PropType<any>, default: '' },
    upTo: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    disabled: Boolean,
    checkText: { type: Array as unknown as PropType<[string, string]>, default: () => ['是', '否'] },
  },
  emits: {
    /** In a range it gives both bounds. */
    change: (_value: unknown, _upTo?: unknown) => true,
    clear: () => true,
  },
})

/** The props and events of a control that serves forms and searches alike. */
export const SharedControl = defineComponent({
  inheritAttrs: false,
  props: {
    value: { type: null as unknown as PropType<any>, default: '' },
    column: { type: Object as PropType<Column>, required: true },
    locked: Boolean,
    disabled: Boolean,
  },
  emits: ['change'],
})
