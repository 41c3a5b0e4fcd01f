import { beforeAll, expect, test } from 'vitest'
import { preloadChineseCatalog } from '@/i18n'
import { HubGone } from '@/tarn/link/failures'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { HubReader } from './hubReader'

beforeAll(preloadChineseCatalog)

const whole = {
  name: 'Season',
  config: { goal: 'Light it.' },
  workers: [{ threadId: 'w' }],
  linkedProjects: [{ id: 'p' }],
  contextUsage: { totalTokens: 9 },
  library: [{ id: 'lib:plan.md' }],
  libraryRoot: '/library',
} as unknown as HubOverview

test('what an answer lacks is as it was last known, and a failure says why beside it', async () => {
  let answer: () => HubOverview = () => whole
  const reader = new HubReader({ read: async () => answer(), follow: () => () => {} })
  await reader.refresh()
  const lacking = { config: null, workers: [], linkedProjects: [], library: [], libraryRoot: null }
  answer = () => ({ ...whole, ...lacking, name: 'Winter' })
  await reader.refresh()
  expect(reader.snapshot()).toEqual({
    overview: { ...whole, name: 'Winter' },
    error: null,
    isGone: false,
  })
  answer = () => {
    throw new HubGone()
  }
  await reader.refresh()
  expect(reader.snapshot()).toEqual({
    overview: { ...whole, name: 'Winter' },
    error: 'This project is no longer on your computer.',
    isGone: true,
  })
})
