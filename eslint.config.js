/*
 * Sets the lint rules for scripts and Vue components, with three rules of the project's own under
 * the `lathmere` prefix. The entries build on each other: a TypeScript file gets the general rules
 * and then those that need types.
 */
import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'
import vueParser from 'vue-eslint-parser'
import { layers } from './scripts/lint/layers.js'
import { modelIds } from './scripts/lint/model-ids.js'
import { wholeKeys } from './scripts/lint/whole-keys.js'

/**
 * An entry with nothing but `ignores` applies to the whole run. `eqeqeq` still permits `== null`,
 * which matches null and undefined alike, and `checkLoops: false` permits `while (true)`. Unused
 * arguments and variables pass if they begin with an underscore. The last entry replaces the Vue
 * parser for `.ts` files, as finding unhandled promises takes type information.
 */
export default tseslint.config(
  { ignores: ['dist/**', 'node_modules/**', '.cache/**', '**/*.glsl.ts'] },
  {
    files: ['**/*.{ts,js,mjs,vue}'],
    languageOptions: {
      parser: vueParser,
      parserOptions: { parser: tseslint.parser, sourceType: 'module', extraFileExtensions: ['.vue'] },
    },
    plugins: {
      vue,
      '@typescript-eslint': tseslint.plugin,
      lathmere: { rules: { layers, 'model-ids': modelIds, 'whole-keys': wholeKeys } },
    },
    rules: {
      'lathmere/layers': 'error',
      'lathmere/model-ids': 'error',
      'lathmere/whole-keys': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'no-var': 'error',
      'prefer-const': ['error', { destructuring: 'all' }],
      'no-debugger': 'error',
      'no-eval': 'error',
      'no-empty': 'error',
      'no-return-assign': ['error', 'always'],
      'no-self-assign': 'error',
      'no-unreachable': 'error',
      'no-constant-condition': ['error', { checkLoops: false }],
      'no-duplicate-imports': ['error', { allowSeparateTypeImports: true }],
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none', ignoreRestSiblings: true },
      ],
      'vue/no-unused-components': 'error',
      'vue/no-mutating-props': 'error',
      'vue/no-dupe-keys': 'error',
      'vue/require-v-for-key': 'error',
      'vue/no-v-html': 'error',
      'vue/valid-v-model': 'error',
    },
  },
  {
    // It needs types, which the files of Vue don't have here.
    files: ['**/*.ts'],
    languageOptions: { parser: tseslint.parser, parserOptions: { projectService: true } },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
)
