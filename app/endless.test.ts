import { expect, test } from 'vitest'
import { pattern } from '#app/components/sheetgrid-master/lookups.ts'
import { oneLine } from '#app/fields/oneLine.ts'
import { punchesIn } from '#app/pages/tabbar/tabbar-5/group/personnel/attendance/attData/punches.calc.ts'

// a colleague's long text, or the file of a punch clock, must not make the app stand still while it is read
test.each<[string, (text: string) => unknown]>([
  ['a line', oneLine],
  ['a pattern', pattern],
  ['a time', (came) => punchesIn([{ name: '罗', came }], [])],
])('%s of a million characters is read at once', (_, read) => {
  for (const part of [' ', 'a', '{', '1']) expect(() => read(`{${part.repeat(1_000_000)}}`)).not.toThrow()
})
