import { defineAsyncComponent } from 'vue'
import type { Component } from 'vue'
import { repeatUntilAnswered } from './cloud.ts'

/** Loads a component when it is first shown. If the network fails, it is loaded as soon as the server is back. */
export const lazily = <Part extends Component>(load: () => Promise<Part>) =>
  defineAsyncComponent(() => repeatUntilAnswered(load) as Promise<any>) as unknown as Part
