// Unit tests run in Node.js, with the browser version of each platform module.
import { globSync, readFileSync } from 'node:fs'
import { defineConfig } from 'vitest/config'
import { LongestFirst } from './scripts/longestFirst.ts'

const tests = globSync('{src,packages,scripts,bench}/**/*.test.{ts,tsx}', { exclude: ['**/node_modules/**'] })
/**
 * Tests that need a process of their own: they start desktops or other programs, wait until these are idle, or change
 * the time zone.
 */
const processTests = tests.filter(file =>
  /startDemoDesktop|[sS]torm'|estPhone'|meetsEverything'|child_process|env\.TZ/.test(
    readFileSync(file, 'utf8'),
  ),
)
const threadTests = tests.filter(file => !processTests.includes(file))
/**
 * Tests that can share their modules. The only state in these packages is the list of registered diagram types, and
 * tests that change it contain `register(`.
 */
const statelessTests = threadTests.filter(
  file => /^packages\/(kiva|shared)\//.test(file) && !/register\(/.test(readFileSync(file, 'utf8')),
)
/**
 * Tests expect English. Threads always use the language with which their process was started, so another language needs
 * processes.
 */
const pool = new Intl.DateTimeFormat().resolvedOptions().locale.startsWith('en') ? 'threads' : 'forks'

export default defineConfig({
  resolve: {
    tsconfigPaths: true,
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      // The complete `expo` package starts the phone's runtime when it is loaded. The app's libraries only need this
      // part.
      { find: /^expo$/, replacement: 'expo-modules-core' },
      {
        find: /^@react-native\/assets-registry\/registry$/,
        replacement: 'react-native-web/dist/modules/AssetRegistry',
      },
    ],
    extensions: ['.web.tsx', '.web.ts', '.web.mjs', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    conditions: ['browser', 'module', 'import', 'default'],
    mainFields: ['browser', 'module', 'main'],
  },
  define: { __DEV__: 'false' },
  test: {
    sequence: { sequencer: LongestFirst },
    // Loading the modules of a screen can take long on a busy machine. This limit is only meant to end tests that hang.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // Ignore the developer's own git settings. If commits had to be signed, for example, the tests would have no key.
    env: { GIT_CONFIG_GLOBAL: '/dev/null', GIT_CONFIG_NOSYSTEM: '1', LC_ALL: 'C' },
    // Threads start in half the time of processes. Each file loads its own copy of all modules, which takes longer than
    // most tests. Only tests of packages without state share them.
    projects: [
      { extends: true, test: { name: 'processes', include: processTests } },
      {
        extends: true,
        test: {
          name: 'threads',
          include: threadTests.filter(file => !statelessTests.includes(file)),
          pool,
        },
      },
      {
        extends: true,
        test: { name: 'functions', include: statelessTests, pool, isolate: false },
      },
    ],
    // Don't transform TypeScript, which a test uses to find the texts in the source code.
    server: { deps: { inline: [/^(?!.*\/node_modules\/typescript\/)/] } },
    passWithNoTests: false,
  },
})
