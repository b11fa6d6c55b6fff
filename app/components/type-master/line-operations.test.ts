/*
 * Runs `toDetailEdit` against a mocked line page whose answer arrives after the form has swapped
 * its list of lines.
 */
import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { lineOperations } from './line-operations.ts'
import { answerFromPage } from './page-answer.ts'

vi.mock('./page-answer.ts', () => ({ answerFromPage: vi.fn() }))

test('a line that the user has changed replaces the old one, even if the form has loaded all lines again meanwhile', async () => {
  da.pageRout = [{ route: 'pages/delivery/detail', tbname: '', pageName: ['Edit.ts'] }]
  const linesWith = (count: number) => ['a', 'b'].map((_id) => ({ _id, count }))
  const form: any = {
    fa: { page: 1 },
    myCol: { detail: linesWith(1) },
    $page: { route: 'pages/delivery/Edit' },
    reportNow: () => {},
  }
  // The edited line object is no longer in the new list, so only `_id` 'a' can find its place;
  // line b must keep the reloaded count 2.
  vi.mocked(answerFromPage).mockImplementationOnce(async () => {
    form.myCol.detail = linesWith(2)
    return { _id: 'a', count: 5 }
  })
  await lineOperations.toDetailEdit!(form, 0, 0)
  expect(form.myCol.detail).toEqual([
    { _id: 'a', count: 5 },
    { _id: 'b', count: 2 },
  ])
})
