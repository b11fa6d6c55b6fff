/*
 * Runs `transactionWithRetry` against a real test database, with failures thrown from a prepared
 * list.
 */
import { expect, test } from 'vitest'
import { count, insert, transactionWithRetry } from './index.ts'
import { testDatabase } from './testing.ts'

test('a transaction runs again after a deadlock, but not after any other error', async () => {
  const db = await testDatabase(['T_lendMoney'])
  const failures = [Object.assign(new Error('deadlock detected'), { code: '40P01' }), undefined, new Error('a mistake')]
  const add = () =>
    transactionWithRetry(db, async (tx) => {
      // Inserting before the failure shows that failed runs are undone: `work` runs three times,
      // but only the second run, which takes `undefined`, leaves a record.
      await insert(tx, 'T_lendMoney', [{ amount: 5 }])
      const failure = failures.shift()
      if (failure) throw failure
    })
  await add()
  await expect(add()).rejects.toThrow('a mistake')
  expect(await count(db, 'T_lendMoney', {})).toBe(1)
})
