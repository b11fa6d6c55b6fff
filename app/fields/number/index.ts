/*
 * Describes a column of numbers: a change recalculates the record, leaving the field checks the
 * value, and searches take a range.
 */
import { isNumeric } from '#model/amount.ts'
import { between } from '../conditions.ts'
import { fieldType } from '../field.ts'
import NumberField from './Field.vue'
import NumberSearch from './Search.vue'

/** The user may still be typing: "-" is no bound yet. */
const bound = (value: unknown) => (isNumeric(value) ? Number(value) : '')

export default fieldType({
  control: NumberField,
  hasClearButton: true,
  numeric: true,
  reports: { change: 'calculate', leave: 'valueCheck' },
  search: NumberSearch,
  // A bound that is no number becomes an empty text, which `between` drops: "5" and "-" give {
  // $gte: 5 }.
  condition: (from, upTo) => between(bound(from), bound(upTo)),
})
