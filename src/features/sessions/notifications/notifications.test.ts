/*
 * Checks which change between two states of a chat counts as news and in which category, and how
 * the stored list of unwanted notifications is cleaned and rewritten.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SessionSummary } from '@/tarn/adapter/records'
import { sessionNews, snapshotOf } from './sessionNews'

const chat = (id: string, state: Partial<SessionSummary>) => ({ id, busy: false, ...state }) as SessionSummary

test.each([
  ['finishes', { busy: true }, {}, 'agentFinished'],
  ['asks for an approval', { busy: true }, { busy: true, waiting: 'approval' }, 'agentInput'],
  ['asks a question after the approval', { waiting: 'approval' }, { waiting: 'question' }, 'agentInput'],
  ['still waits', { busy: true, waiting: 'approval' }, { waiting: 'approval' }, undefined],
  ['goes on', { busy: true, waiting: 'approval' }, { busy: true }, undefined],
] as const)('a chat that %s', (_, before, after, category) => {
  // The chat `new` waits for an answer but is missing from the earlier snapshot, so it must add no
  // news in any of the cases.
  const news = sessionNews(snapshotOf([chat('a', before)]), [
    chat('a', after),
    chat('new', { waiting: 'question' }),
  ])
  expect(news.map(one => one.category)).toEqual(category ? [category] : [])
})

// The preferences keep their list in a module variable, so each test needs modules that haven't
// read it yet.
beforeEach(() => vi.resetModules())

test('the list of unwanted notifications keeps only what the app knows', async () => {
  const { store } = await import('@/platform/store')
  // Has to be stored before the preferences first read it. The unknown id and the duplicate must
  // be gone after the next change.
  store.set('notifications.disabled', '["gone","agentFinished","agentFinished"]')
  const preferences = await import('./preferences')
  preferences.setNotificationEnabled('agentInput', false)
  expect(store.get('notifications.disabled')).toBe('["agentFinished","agentInput"]')
  preferences.setNotificationEnabled('agentFinished', true)
  expect(preferences.isNotificationEnabled('agentFinished')).toBe(true)
  expect(preferences.isNotificationEnabled('agentInput')).toBe(false)
})
