// No text that the user has written may get lost, whatever fails. This is a short run with random failures. To start a
// long one, or to repeat one that failed:
// STORM_SECONDS=300 SEED=… playwright test --config journeys/playwright.config.ts storm.journey
import { expect, test } from '@playwright/test'
import { runMessageStorm } from './messageStorm'
import { timeoutFactor } from './timeoutFactor'

const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const seconds = Number(process.env.STORM_SECONDS) || 15

test(`despite random failures, each message arrives once and in order, or is offered to the user again (seed ${seed})`, async () => {
  test.setTimeout((seconds * 1000 + 180_000) * timeoutFactor)
  const { faults, ...figures } = await runMessageStorm(seed, seconds)
  if (process.env.STORM_SECONDS) console.log(JSON.stringify({ seed, ...figures }))
  expect(faults).toEqual([])
})
