// End-to-end tests run in parallel, in a real browser of phone size, each with its own demo desktop.
import { defineConfig } from '@playwright/test'
import { timeoutFactor } from './timeoutFactor'

// Test names contain the seed, and every worker must generate the same names. All workers inherit this variable.
process.env.SEED ??= String(Math.floor(Math.random() * 1e9))

/**
 * Browser flags that avoid work for later visits. The browser is reset after each test, so such work is wasted. Script
 * streaming is off because a streamed script is parsed again, even if the browser has already parsed the same script.
 */
const singleVisitFlags = [
  '--v8-cache-options=none',
  // Each page is closed before optimized code would pay off.
  '--js-flags=--no-opt --no-maglev',
  // This flag replaces Playwright's own list, so it repeats the entries of that list. Only the first entry is ours.
  `--disable-features=${[
    'ScriptStreaming',
    'AvoidCorsURLLoaderRestartOnRedirect',
    'AvoidUnnecessaryBeforeUnloadCheckSync',
    'HttpsFirstBalancedModeAutoEnable',
    'HttpsUpgrades',
    'PaintHolding',
    'ThirdPartyStoragePartitioning',
  ]}`,
]

export default defineConfig({
  testDir: '.',
  testMatch: '**/*.journey.ts',
  outputDir: '../test-results',
  fullyParallel: true,
  workers: '75%',
  forbidOnly: Boolean(process.env.CI),
  timeout: 60_000 * timeoutFactor,
  expect: { timeout: 10_000 * timeoutFactor },
  use: {
    viewport: { width: 390, height: 844 },
    // With a higher pixel density, painting would take longer, and the tests wouldn't check more.
    deviceScaleFactor: 1,
    hasTouch: true,
    // Resets the browser between two tests instead of restarting it. Restarting would take a fifteenth of the processor
    // time.
    reuseContext: true,
    locale: 'en-US',
    trace: { mode: 'retain-on-failure', screenshots: false },
    screenshot: 'only-on-failure',
    launchOptions: {
      // Without a graphics card, the browser's GPU process only costs time. `home.test` is a name for this machine that
      // browsers treat as insecure, see `pairOverHttp`.
      args: ['--disable-gpu', '--host-resolver-rules=MAP home.test 127.0.0.1', ...singleVisitFlags],
      ...(process.env.TARN_BROWSER && { executablePath: process.env.TARN_BROWSER }),
    },
  },
})
