import { defineComponent, h } from 'vue'
import type { Component } from 'vue'
import Clearable from './Clearable.vue'
import { SearchControl } from './field.ts'

/** Turns the control of other forms into one for the search form, with a button that empties it. */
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
