// Unit tests run in Node with the browser twins of every platform module.
import { globSync, readFileSync } from 'node:fs'
import { defineConfig } from 'vitest/config'
import { LongestFirst } from './scripts/longestFirst.ts'

const tests = globSync('{src,packages,scripts,bench}/**/*.test.{ts,tsx}', { exclude: ['**/node_modules/**'] })
/** What starts computers and programs, waits until all of them rest, or moves to another time zone. */
const processTests = tests.filter(file =>
  /startDemoDesktop|[sS]torm'|estPhone'|meetsEverything'|child_process|env\.TZ/.test(
    readFileSync(file, 'utf8'),
  ),
)
const threadTests = tests.filter(file => !processTests.includes(file))
/** All that these packages keep between two calls are the types of diagrams, and the tests that change those say so. */
const statelessTests = threadTests.filter(
  file => /^packages\/(kiva|shared)\//.test(file) && !/register\(/.test(readFileSync(file, 'utf8')),
)
/** Tests read English, and a thread speaks the language that its process began with. */
const pool = new Intl.DateTimeFormat().resolvedOptions().locale.startsWith('en') ? 'threads' : 'forks'

export default defineConfig({
  resolve: {
    tsconfigPaths: true,
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      // The whole of expo starts the phone's runtime as it loads; its libraries need only this part.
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
    // A busy machine loads a screen's modules slowly; a hanging test still ends.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // A person's own settings change no test: who signs his commits has no key for these.
    env: { GIT_CONFIG_GLOBAL: '/dev/null', GIT_CONFIG_NOSYSTEM: '1', LC_ALL: 'C' },
    // A thread starts in half the time of a process. Each file has all its modules for itself, except where these
    // keep nothing that another file could meet: to load them takes longer than most tests.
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
    // The type checker runs as it is: a test asks it for the texts of the source.
    server: { deps: { inline: [/^(?!.*\/node_modules\/typescript\/)/] } },
    passWithNoTests: false,
  },
})
