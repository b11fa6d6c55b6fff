/*
 * Sets up linting and turns the layering of the program into import rules: which folders may
 * import from `#app` and `#cloud`. All entries that match a file apply to it in order, and where
 * two set the same rule, the later one replaces the earlier one's options instead of adding to
 * them. A narrow entry must therefore come after the broad one and repeat whatever should still
 * hold, as the entries with `onlyTables` and `plainLiterals` do.
 */
import vue from 'eslint-plugin-vue'
import prettier from 'eslint-config-prettier'
import typescript from 'typescript-eslint'
import rooms from './scripts/rooms.js'

/** Forbids imports that match a pattern. A # at its beginning is escaped, or the pattern would be a comment. */
const forbidImports = (message, ...patterns) => [
  'error',
  { patterns: [{ group: patterns.map((one) => one.replace(/^#/, '\\#')), message }] },
]

/**
 * The lookahead spares four exact modules: `#app/tables.ts` passes, but `#app/tables/x.ts` and
 * `#app/words/x.ts` are reported. It sees only the text of the import, so a relative path into the
 * app would not match.
 */
const onlyTables = {
  regex: '^#app/(?!(tables|pages|manifest|common/route/build)\\.ts$)',
  message: 'of the app the back end reads only the tables',
}

/**
 * Takes one regex of forbidden imports, which differs between the callers: a `data.ts` may import
 * `#app/words/` but nothing relative, while files in `app/words/` may import each other by
 * relative paths but nothing by `#app/`. `vue$` stops only `vue` itself.
 */
const described = (regex) => [
  'error',
  { patterns: [{ regex, message: 'a table description needs only the model and the words for it' }] },
]

/** Forbids spreading a literal, as in `{ ...{ a: 1 }, a: 2 }`: readers miss that the second `a` replaces the first. */
const plainLiterals = {
  selector:
    ':matches(ObjectExpression > SpreadElement > ObjectExpression, ArrayExpression > SpreadElement > ArrayExpression)',
  message: 'a literal within a literal: write it plainly',
}

export default typescript.config(
  { ignores: ['dist', 'dist.*', 'data', 'node_modules', 'app/static', 'phone'] },
  ...typescript.configs.recommended,
  ...vue.configs['flat/essential'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: typescript.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/multi-word-component-names': 'off',
      'vue/no-mutating-props': ['error', { shallowOnly: true }],
      'no-undef': 'off',
      'no-restricted-syntax': ['error', plainLiterals],
    },
  },
  { files: ['{app,cloud}/**'], plugins: { rooms }, rules: { 'rooms/one-way': 'error' } },
  {
    files: ['model/**'],
    rules: { 'no-restricted-imports': forbidImports('model/ knows neither side', '#app/*', '#cloud/*') },
  },
  {
    files: ['app/**'],
    rules: { 'no-restricted-imports': forbidImports('the app reaches the back end by calls only', '#cloud/*') },
  },
  { files: ['cloud/**'], rules: { 'no-restricted-imports': ['error', { patterns: [onlyTables] }] } },
  {
    files: ['cloud/access/**', 'cloud/posting/**'],
    ignores: ['**/*.test.ts', '**/testing.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            onlyTables,
            {
              regex: '^#cloud/(access|posting|writes)/',
              message: 'rights and posting do not know each other: writes/ asks the one and calls the other',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['app/{pages,components}/**/data.ts'],
    rules: {
      'no-restricted-imports': described('^(#app/(?!words/)|#cloud/|\\.|vue$)'),
    },
  },
  {
    files: ['app/words/**'],
    rules: {
      'no-restricted-imports': described('^(#app/|#cloud/|vue$)'),
    },
  },
  {
    files: ['app/kit/**'],
    rules: {
      'no-restricted-imports': forbidImports(
        'the kit knows nothing of the business',
        '#app/*',
        '!#app/kit/*',
        '#cloud/*',
      ),
    },
  },
  {
    files: ['app/**'],
    ignores: ['app/kit/**', '**/*.test.ts'],
    rules: {
      'no-restricted-globals': [
        'error',
        ...[
          'window',
          'document',
          'localStorage',
          'sessionStorage',
          'indexedDB',
          'navigator',
          'WebSocket',
          'fetch',
          'history',
          'location',
        ].map((name) => ({ name, message: 'only the kit touches the browser' })),
      ],
    },
  },
  {
    files: ['app/{kit,templates,components,common}/**', 'cloud/store/**'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        plainLiterals,
        {
          selector: 'BinaryExpression[operator=/^[!=]==?$/] > Literal[value=/^T_/]',
          message: 'shared code asks no table for its name: give its description a key for what differs',
        },
      ],
    },
  },
  prettier,
)
