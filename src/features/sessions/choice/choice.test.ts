import { expect, test } from 'vitest'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { accessMode, accessSafetyPrompt, DEFAULT_ACCESS, permissionStep } from './accessModes'
import { changeDefaults, type NamedPick } from './defaultModels'
import { NextChats, nextChatKey } from './nextChats'

const pick = (model: string): NamedPick => ({
  pick: { harness: 'codex', model, modelSettings: {} },
  name: model,
})

test('what another chat has prepared is spent by one message, and what is chosen later counts more', () => {
  const key = nextChatKey('desk', 'p')
  const chats = new NextChats()
  const accounts = new Map([['codex', 'work']])
  const prepare = () =>
    chats.choose('phone', key, { model: pick('a'), access: 'full-access', accounts, isPrepared: true })
  const setAccess = (runtimeMode: RuntimeMode) =>
    changeDefaults('phone', defaults => ({ ...defaults, runtimeMode }))

  prepare()
  chats.spend(key)
  expect(chats.read(key)).toEqual(chats.read('nothing was chosen there'))

  setAccess('supervised')
  prepare()
  setAccess('auto')
  setAccess('supervised')
  expect(chats.read(key)).toMatchObject({ model: pick('a'), access: null, accounts })
  changeDefaults('phone', defaults => ({ ...defaults, harness: 'codex', models: { codex: pick('b') } }))
  expect(chats.read(key)).toMatchObject({ model: null, accounts })

  prepare()
  // Somebody may pick the place where it stands.
  chats.move(key, key)
  chats.move(key, 'another place')
  expect([chats.read(key).access, chats.read('another place').access]).toEqual([null, 'full-access'])
})

test('the account that the user chose for new chats stays with the next ones', () => {
  const chats = new NextChats()
  const accounts = new Map([['codex', 'work']])
  chats.choose('phone', 'k', { accounts, ownAccounts: accounts })
  chats.spend('k')
  expect(chats.read('k').accounts).toBe(accounts)
  // Another chat prepares one of them.
  chats.choose('phone', 'k', { accounts: new Map([['codex', 'home']]), isPrepared: true })
  chats.spend('k')
  expect(chats.read('k').accounts).toBe(accounts)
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
