/*
 * Checks that a form stops waiting once its picker page has failed to open, so that a later save
 * of the form itself is not taken for the answer.
 */
import { expect, test } from 'vitest'
import { shallowReactive } from 'vue'
import { emit } from '#app/kit/bus.ts'
import { Life } from '#app/kit/life.ts'
import { pickers } from './pickers.ts'

test('the page for adding a customer does not open: when the delivery is saved, it keeps its customer', async () => {
  const pages = shallowReactive(['delivery'])
  const form: any = {
    fa: { tb_options: { columns: [{ id: 'supplier', goToURL: '/customer/Edit?id=' }] } },
    myCol: { supplier: '白鹭茶行', supplier_fid: 'customer' },
    $life: new Life(),
    $page: { isFront: () => pages.at(-1) === 'delivery' },
    $href: async () => false,
  }
  void pickers.goToURL!(form, 0)
  // The form listens as soon as goToURL is called. This pause lets the false from $href end the
  // wait before the event comes.
  await new Promise((resolve) => setTimeout(resolve))
  emit('listEvent', [-1, 'listEvent', { _id: 'delivery', supplier: '白鹭茶行' }, 'supplier'])
  await new Promise((resolve) => setTimeout(resolve))
  expect(form.myCol.supplier_fid).toBe('customer')
})
