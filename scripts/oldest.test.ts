/** Browsers of 2020 show an empty page when a file of the build has syntax that they don't know. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { parse, type Node } from 'acorn'
import { expect, test } from 'vitest'

const ASSETS = 'dist/app/assets'
/**
 * Syntax that came to Chrome after 79, or to Safari after 14. An older `ecmaVersion` can't replace this list: the
 * parser would then also refuse syntax that these browsers know, such as `import()`.
 */
const isUnknown: Record<string, (node: any) => boolean> = {
  ChainExpression: () => true,
  LogicalExpression: ({ operator }) => operator === '??',
  AssignmentExpression: ({ operator }) => /^(\?\?|\|\||&&)=$/.test(operator),
  PropertyDefinition: () => true,
  StaticBlock: () => true,
  Literal: ({ regex }) => /\(\?<[=!]/.test(regex?.pattern ?? ''),
}

function* within(node: any): Iterable<Node> {
  if (typeof node?.type === 'string') yield node
  for (const part of Object.values(node ?? {})) if (part && typeof part === 'object') yield* within(part)
}

const unknownSyntaxIn = (code: string): string[] =>
  [...within(parse(code, { ecmaVersion: 'latest', sourceType: 'module' }))]
    .filter((node) => isUnknown[node.type]?.(node))
    .map(({ start, end }) => code.slice(start, Math.min(end, start + 60)))

test('this test finds syntax that browsers of 2020 do not know', () => {
  expect(unknownSyntaxIn('a?.b; a ?? b; class A { b = 1 }; /(?<!a)b/')).toHaveLength(4)
  expect(unknownSyntaxIn('import("./a.js"); a || b; class A { b() {} }; /(?<a>b)/; import.meta.url')).toEqual([])
})

test.skipIf(!existsSync(ASSETS))(
  'the built app has no syntax that browsers of 2020 do not know',
  () => {
    const scripts = readdirSync(ASSETS).filter((name) => name.endsWith('.js'))
    const found = scripts.flatMap((name) =>
      unknownSyntaxIn(readFileSync(`${ASSETS}/${name}`, 'utf8')).map((part) => [name, part]),
    )
    expect(found.slice(0, 10)).toEqual([])
    expect(scripts.length).toBeGreaterThan(0)
  },
  120_000,
)
