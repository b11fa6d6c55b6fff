import { defineComponent, h } from 'vue'
import type { Component } from 'vue'
import Clearable from './Clearable.vue'
import { SearchControl } from './field.ts'

/** Lets the search form use the same control as the form of a record, with a button that clears the value. */
export const sharedSearch = (control: Component) =>
  defineComponent({
    extends: SearchControl,
    render() {
      const { value, column, disabled } = this
      const change = (wanted: unknown) => this.$emit('change', wanted)
      return h(Clearable, { filled: Boolean(value), disabled, onClear: () => this.$emit('clear') }, () =>
        h(control, { value, column, disabled, onChange: change }),
      )
    },
  })
