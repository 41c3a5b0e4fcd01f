import { beforeEach, expect, test, vi } from 'vitest'
import { ScriptedPhone } from '@/features/connection/testing/scriptedPhone'
import type { SessionSummary } from '@/tarn/adapter/records'
import { settle } from '@/tarn/testing/manualClock'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { SessionWatch } from './sessionNews'

const chat = (id: string, state: Partial<SessionSummary>) => ({ id, busy: false, ...state }) as SessionSummary

test.each([
  ['finishes', { busy: true }, {}, 'agentFinished'],
  ['asks for an approval', { busy: true }, { busy: true, waiting: 'approval' }, 'agentInput'],
  ['asks a question after the approval', { waiting: 'approval' }, { waiting: 'question' }, 'agentInput'],
  ['still waits', { busy: true, waiting: 'approval' }, { waiting: 'approval' }, undefined],
  ['goes on', { busy: true, waiting: 'approval' }, { busy: true }, undefined],
] as const)('a chat that %s', (_, before, after, category) => {
  const watch = new SessionWatch()
  const see = (...sessions: SessionSummary[]) => watch.look({ catalog: { sessions }, catalogIsCurrent: true })
  expect(see(chat('a', before))).toEqual([])
  const news = see(chat('a', after), chat('new', { waiting: 'question' }))
  expect(news.map(one => one.category)).toEqual(category ? [category] : [])
})

test('what happened while the computer was away is not told when it is back', async () => {
  const { computer, connection, start } = phoneWithChat()
  const watch = new SessionWatch()
  const told: string[] = []
  connection.subscribe(() => told.push(...watch.look(connection.value()).map(({ category }) => category)))
  const shows = async (hasPendingApprovals: boolean) => {
    computer.shows([sampleProject()], [sampleThread({ hasPendingApprovals })])
    await computer.clock.advance(200)
  }
  await start()
  await shows(true)
  expect(told).toEqual(['agentInput'])

  await shows(false)
  computer.link.become('offline')
  computer.link.become('open')
  await settle()
  await shows(true)
  expect(told).toEqual(['agentInput'])
  await shows(false)
  await shows(true)
  expect(told).toEqual(['agentInput', 'agentInput'])
})

function phoneWithChat() {
  const phone = new ScriptedPhone()
  phone.computer.shows([sampleProject()], [sampleThread()])
  return { computer: phone.computer, connection: phone.connection, start: () => phone.start() }
}

beforeEach(() => vi.resetModules())

test('the list of unwanted notifications keeps only what the app knows', async () => {
  const { store } = await import('@/platform/store')
  store.set('notifications.disabled', '["gone","agentFinished","agentFinished"]')
  const preferences = await import('./preferences')
  preferences.setNotificationEnabled('agentInput', false)
  expect(store.get('notifications.disabled')).toBe('["agentFinished","agentInput"]')
  preferences.setNotificationEnabled('agentFinished', true)
  expect(preferences.isNotificationEnabled('agentFinished')).toBe(true)
  expect(preferences.isNotificationEnabled('agentInput')).toBe(false)
})
