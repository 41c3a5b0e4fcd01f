// Unit tests run in Node with the browser twins of every platform module.
import { defineConfig } from 'vitest/config'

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
    // A busy machine loads a screen's modules slowly; a hanging test still ends.
    testTimeout: 120_000,
    include: ['{src,packages,scripts,bench}/**/*.test.{ts,tsx}'],
    // The type checker runs as it is: a test asks it for the texts of the source.
    server: { deps: { inline: [/^(?!.*\/node_modules\/typescript\/)/] } },
    passWithNoTests: false,
  },
})
