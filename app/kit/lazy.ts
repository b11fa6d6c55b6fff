import { defineAsyncComponent } from 'vue'
import type { Component } from 'vue'
import { untilReached } from './cloud.ts'

/** A part that comes when it is first shown. Where its file gets lost it comes with the network, and not never. */
export const lazily = <Part extends Component>(load: () => Promise<Part>) =>
  defineAsyncComponent(() => untilReached(load) as Promise<any>) as unknown as Part
