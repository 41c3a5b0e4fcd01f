// What the user wrote comes first: a short storm each time. A long one is run by hand, and a failing one again:
// STORM_SECONDS=300 SEED=… playwright test --config journeys/playwright.config.ts storm.journey
import { expect, test } from '@playwright/test'
import { runMessageStorm } from './messageStorm'
import { timeoutFactor } from './timeoutFactor'

const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const seconds = Number(process.env.STORM_SECONDS) || 15

test(`whatever breaks, each message arrives once and in order, or is offered to the user (seed ${seed})`, async () => {
  test.setTimeout((seconds * 1000 + 180_000) * timeoutFactor)
  const { faults, ...figures } = await runMessageStorm(seed, seconds)
  if (process.env.STORM_SECONDS) console.log(JSON.stringify({ seed, ...figures }))
  expect(faults).toEqual([])
})
