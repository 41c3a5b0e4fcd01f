/*
 * Checks how changes between successive chat lists become notification events, and how the
 * disabled notification categories are stored. The detector tests feed in one state after another,
 * because an event comes only from comparing a state with the one before it. One group passes
 * hand-made lists, the other listens to a scripted phone's connection, so that losing the link
 * takes part in the comparison. The last test seeds the store before it imports the preferences
 * module, an order that matters to what it proves.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ScriptedPhone } from '@/features/connection/testing/scriptedPhone'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { settle } from '@/tarn/testing/manualClock'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { SessionStatusChangeDetector } from './sessionStatusChangeDetector'

/**
 * The cast lets each case name only the fields that matter to it.
 */
const chat = (id: string, state: Partial<SessionSummary>) => ({ id, busy: false, ...state }) as SessionSummary

test.each([
  ['finishes', { busy: true }, {}, 'agentFinished'],
  ['asks for an approval', { busy: true }, { busy: true, waiting: 'approval' }, 'agentInput'],
  ['asks a question after the approval', { waiting: 'approval' }, { waiting: 'question' }, 'agentInput'],
  ['is still waiting', { busy: true, waiting: 'approval' }, { waiting: 'approval' }, undefined],
  ['continues working', { busy: true, waiting: 'approval' }, { busy: true }, undefined],
] as const)('notifies only if necessary when a chat %s', (_, before, after, category) => {
  const detector = new SessionStatusChangeDetector()
  const update = (...sessions: SessionSummary[]) =>
    detector.detectEvents({ catalog: { sessions }, catalogIsCurrent: true })
  // The first state has nothing to be compared with, so it yields no events and only becomes the
  // baseline.
  expect(update(chat('a', before))).toEqual([])
  // The chat `new` is already waiting but was absent from the baseline, so it must not add an
  // event in any of the cases.
  const events = update(chat('a', after), chat('new', { waiting: 'question' }))
  expect(events.map(event => event.category)).toEqual(category ? [category] : [])
})

test("doesn't notify about changes that happened while the computer was unreachable", async () => {
  const { computer, connection, start } = phoneWithChat()
  const detector = new SessionStatusChangeDetector()
  const reported: string[] = []
  connection.subscribe(() =>
    reported.push(...detector.detectEvents(connection.value()).map(({ category }) => category)),
  )
  const setPendingApprovals = async (hasPendingApprovals: boolean) => {
    computer.setLists([sampleProject()], [sampleThread({ hasPendingApprovals })])
    await computer.clock.advance(200)
  }
  await start()
  await setPendingApprovals(true)
  expect(reported).toEqual(['agentInput'])

  await setPendingApprovals(false)
  // A catalog that isn't current clears the baseline, so the approval that follows the reconnect
  // must not be reported.
  computer.link.setState('offline')
  computer.link.setState('open')
  await settle()
  await setPendingApprovals(true)
  expect(reported).toEqual(['agentInput'])
  // Withdrawing and raising the approval again is a change between current lists, so it is
  // reported.
  await setPendingApprovals(false)
  await setPendingApprovals(true)
  expect(reported).toEqual(['agentInput', 'agentInput'])
})

function phoneWithChat() {
  const phone = new ScriptedPhone()
  phone.computer.setLists([sampleProject()], [sampleThread()])
  return { computer: phone.computer, connection: phone.connection, start: () => phone.start() }
}

// Makes the dynamic imports evaluate their modules anew instead of reusing instances from an
// earlier import.
beforeEach(() => vi.resetModules())

test('stores only disabled categories that the app knows', async () => {
  const { appKeyValueStore } = await import('@/platform/store')
  appKeyValueStore.set('notifications.disabled', '["gone","agentFinished","agentFinished"]')
  const preferences = await import('./preferences')
  preferences.setNotificationCategoryEnabled('agentInput', false)
  expect(appKeyValueStore.get('notifications.disabled')).toBe('["agentFinished","agentInput"]')
  preferences.setNotificationCategoryEnabled('agentFinished', true)
  expect(preferences.isNotificationCategoryEnabled('agentFinished')).toBe(true)
  expect(preferences.isNotificationCategoryEnabled('agentInput')).toBe(false)
})
