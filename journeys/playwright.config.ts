// Journeys run at phone size in a real browser, side by side, each against a desktop of its own.
import { defineConfig } from '@playwright/test'
import { timeoutFactor } from './timeoutFactor'

// Seeds stand in the names of tests, and every worker must find the same names. They are handed this one.
process.env.SEED ??= String(Math.floor(Math.random() * 1e9))

/**
 * What a browser prepares for later visits is lost: it is emptied after each journey. While a script still comes, it is
 * read anew even by a browser that knows it.
 */
const singleVisitFlags = [
  '--v8-cache-options=none',
  // A page is gone before faster code for it has paid for its making.
  '--js-flags=--no-opt --no-maglev',
  // Takes the place of Playwright's own list. All but the first stand there, too.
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
    // Painting four times as many pixels shows no journey more.
    deviceScaleFactor: 1,
    hasTouch: true,
    // A browser is emptied between two journeys, not started anew: that takes a fifteenth of their processor time.
    reuseContext: true,
    locale: 'en-US',
    trace: { mode: 'retain-on-failure', screenshots: false },
    screenshot: 'only-on-failure',
    launchOptions: {
      // Without a graphics card, a process that stands in for one only costs time. The name is one of this machine at
      // which a page counts as insecure (`pairOverHttp`).
      args: ['--disable-gpu', '--host-resolver-rules=MAP home.test 127.0.0.1', ...singleVisitFlags],
      ...(process.env.TARN_BROWSER && { executablePath: process.env.TARN_BROWSER }),
    },
  },
})
