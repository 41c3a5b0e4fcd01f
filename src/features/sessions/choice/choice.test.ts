import { expect, test, vi } from 'vitest'
import { draftKey } from '@/tarn/outgoing/drafts'
import { outgoing } from '../outgoing'
import { accessMode, accessSafetyPrompt, DEFAULT_ACCESS, permissionStep } from './accessModes'
import { changeDefaults, defaultsOf } from './defaultModels'
import { NextChats, nextChatOf } from './nextChats'

const named = { pick: { harness: 'codex', model: 'b', modelSettings: {} }, name: 'B' }

const AT_WORK = { harness: 'codex', model: 'a', providerAccountId: 'work' }

test('what was chosen for the next chat of a place holds for that one, and what is chosen later counts more', () => {
  const { drafts } = outgoing
  const chats = new NextChats(drafts, draftKey('desk'))
  const chat = (place: string, defaults = {}) =>
    nextChatOf(place, { next: chats.next(), accounts: chats.accounts() }, defaults)
  const prepare = (place: string) =>
    chats.choose(place, { ...AT_WORK, runtimeMode: 'full-access', once: true }, 10)

  chats.chooseAccount('harbour', 'codex', 'home')
  prepare('harbour')
  expect(chat('harbour')).toMatchObject({ model: { pick: { model: 'a' } }, access: 'full-access' })
  expect(chat('harbour').accounts.get('codex')).toBe('work')
  expect(chat('elsewhere')).toEqual({ accounts: new Map() })
  expect(chat('harbour', { accessAt: 11 })).not.toHaveProperty('access')
  expect(chat('harbour', { modelAt: 11 })).not.toHaveProperty('model')

  chats.spend('harbour')
  expect(chat('harbour')).toEqual({ accounts: new Map([['codex', 'home']]) })

  prepare('harbour')
  // Somebody may pick the place where it stands.
  chats.move('harbour', 'harbour')
  chats.move('harbour', 'elsewhere')
  expect([chat('harbour').access, chat('elsewhere').access]).toEqual([undefined, 'full-access'])
})

test('what new chats start with notes when it was chosen anew', () => {
  vi.setSystemTime(20)
  changeDefaults('phone', defaults => ({ ...defaults, runtimeMode: 'auto' }))
  vi.setSystemTime(30)
  changeDefaults('phone', defaults => ({ ...defaults, harness: 'codex', models: { codex: named } }))
  expect(defaultsOf('phone').get()).toMatchObject({ accessAt: 20, modelAt: 30 })
  vi.useRealTimers()
})

test('an access nobody knows shows as the most careful one, and only full access asks first', () => {
  expect(
    [undefined, 'auto-accept-edits', 'toString', 'full-access'].map(mode => accessMode(mode).id),
  ).toEqual(['supervised', 'supervised', 'supervised', 'full-access'])
  expect(DEFAULT_ACCESS).toBe('supervised')
  expect([accessSafetyPrompt('auto'), accessSafetyPrompt('full-access')?.destructive]).toEqual([null, true])
})

test.each([
  [{ granted: true, status: 'granted', canAskAgain: true }, 'go'],
  [{ granted: false, status: 'undetermined', canAskAgain: false }, 'explain'],
  [{ granted: false, status: 'denied', canAskAgain: true }, 'explain'],
  [{ granted: false, status: 'denied', canAskAgain: false }, 'settings'],
])('the camera with %j: %s', (status, step) => {
  expect(permissionStep(status)).toBe(step)
})
