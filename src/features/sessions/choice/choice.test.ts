import { expect, test } from 'vitest'
import { accessMode, accessSafetyPrompt, DEFAULT_ACCESS, permissionStep } from './accessModes'
import { ChoiceStore } from './choiceStore'
import type { NamedPick } from './defaultModels'

const pick = (model: string): NamedPick => ({
  pick: { harness: 'codex', model, modelSettings: {} },
  name: model,
})

function answer() {
  let accept = () => {}
  let refuse = () => {}
  const sent = new Promise<void>((resolve, reject) => {
    accept = resolve
    refuse = () => reject(new Error('refused'))
  })
  return { accept, refuse, send: () => sent }
}

test('a refused pick goes back to what the computer last accepted, not to an earlier refused one', async () => {
  const store = new ChoiceStore()
  const [good, bad, worse] = [answer(), answer(), answer()]
  const offers = [
    store.offer('k', 'chat', { model: pick('good') }, good.send),
    store.offer('k', 'chat', { model: pick('bad') }, bad.send),
    store.offer('k', 'chat', { model: pick('worse'), accounts: new Map([['codex', 'gone']]) }, worse.send),
  ].map(offer => offer.catch(() => {}))
  good.accept()
  bad.refuse()
  await offers[1]
  expect(store.read('k').model?.name).toBe('worse')
  worse.refuse()
  await Promise.all(offers)
  expect(store.read('k')).toMatchObject({ model: { name: 'good' }, accounts: new Map() })
})

test('a message waits for the pick made before it, and for nothing else', async () => {
  const store = new ChoiceStore()
  const slow = answer()
  const offered = store.offer('k', 'chat', { access: 'auto' }, slow.send).catch(() => {})
  let flushed = false
  const flush = store.flush('chat').then(() => {
    flushed = true
  })
  await store.flush('another chat')
  expect(flushed).toBe(false)
  slow.refuse()
  await Promise.all([offered, flush])
  store.forget('k')
  expect(store.read('k').access).toBeNull()
})

test('a pick that arrived gives way to what is chosen at the computer later', async () => {
  const store = new ChoiceStore()
  const full = answer()
  const before = { access: 'supervised', model: 'a' }
  const offered = store.offer('k', 'chat', { access: 'auto', model: pick('b') }, full.send, before)
  const accessOver = (access: string, model = 'a') => store.readOver('k', 'chat', { access, model }).access
  expect(accessOver('full-access'), 'while it is on its way').toBe('auto')
  full.accept()
  await offered
  expect(accessOver('supervised'), 'until the computer reports it').toBe('auto')
  expect(accessOver('auto')).toBeNull()
  expect(accessOver('full-access')).toBeNull()
  expect(accessOver('supervised'), 'chosen again at the computer').toBeNull()
  expect(store.read('k').model?.name).toBe('b')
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

test('what is picked again before its refusal came is the newer pick, and stays', async () => {
  const store = new ChoiceStore()
  const answers = [answer(), answer(), answer()]
  const [full, asks, asksAgain] = (['full-access', 'supervised', 'supervised'] as const).map(
    (access, place) => store.offer('k', 'chat', { access }, answers[place]!.send).catch(() => {}),
  )
  answers[0]!.accept()
  await full
  answers[1]!.refuse()
  await asks
  answers[2]!.accept()
  await asksAgain
  expect(store.read('k').access).toBe('supervised')
})
