import { beforeEach, expect, test } from 'vitest'
import type { KeyValueStore, SecretStore } from '../stores'
import { belongsTo, EMPTY_CATALOG, PairingStore } from './pairingStore'
import type { Identity, Pairing } from './records'
import { NOTHING_HIDDEN } from './selection'

const ORIGIN = 'http://desk:4870'
const desktop = { name: 'desk', fingerprint: ORIGIN, addresses: [], deviceId: 'phone-1' }
const identity: Identity = {
  origin: ORIGIN,
  bearer: 'secret',
  expiresAt: null,
  deviceId: 'phone-1',
  fingerprint: ORIGIN,
}
const pairing: Pairing = { desktop, identity }
const lists = JSON.stringify({ projects: [], tarnbots: [], sessions: [], push: false })

let texts: Map<string, string>
let hidden: Map<string, string>
let stored: PairingStore

beforeEach(() => {
  texts = new Map()
  hidden = new Map()
  const store: KeyValueStore = {
    get: key => texts.get(key) ?? null,
    set: (key, text) => void texts.set(key, text),
    remove: key => void texts.delete(key),
    keys: () => [...texts.keys()],
  }
  const secrets: SecretStore = {
    read: async key => hidden.get(key) ?? null,
    write: async (key, text) => void hidden.set(key, text),
    remove: async key => void hidden.delete(key),
  }
  stored = new PairingStore(store, secrets)
})

test('a pairing comes back after a restart, its credential only from the secure store', async () => {
  await stored.writePairing(pairing)
  stored.writeCatalog(ORIGIN, lists)
  stored.writeSelection(ORIGIN, { ...NOTHING_HIDDEN, hiddenProjectIds: ['p'] })
  expect([...texts.keys()]).toEqual([
    'tarn.mobile.pairing',
    'tarn.mobile.http%3A%2F%2Fdesk%3A4870.catalog',
    'tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection',
  ])
  expect([...texts.values()].join()).not.toContain('secret')
  expect(stored.readBoot()).toMatchObject({
    desktop,
    catalog: { push: false },
    rawCatalog: lists,
    selection: { hiddenProjectIds: ['p'] },
    fence: false,
  })
  expect(await stored.readIdentity()).toEqual(identity)

  texts.set('tarn.mobile.http%3A%2F%2Fdesk%3A4870.models', 'as another room keeps them')
  stored.forgetLists(ORIGIN)
  expect([...texts.keys()]).toEqual(['tarn.mobile.pairing', 'tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection'])
})

test('a computer that is being signed out shows nothing of its own', async () => {
  await stored.writePairing(pairing)
  stored.writeCatalog(ORIGIN, lists)
  stored.markSignOut(desktop)
  expect(texts.has('tarn.mobile.logout.%5B%22http%3A%2F%2Fdesk%3A4870%22%2C%22phone-1%22%5D')).toBe(true)
  expect(stored.readBoot()).toMatchObject({ desktop, catalog: EMPTY_CATALOG, rawCatalog: null, fence: true })
  expect(await stored.forgetIdentity()).toBe(true)
  expect(stored.forgetDesktop(ORIGIN)).toBe(true)
  expect(stored.readBoot()).toMatchObject({ desktop: null, fence: false })
})

test.each(['not JSON', '[]', '{"fingerprint":""}'])('a damaged record is removed: %s', text => {
  texts.set('tarn.mobile.pairing', text)
  expect(stored.readBoot().desktop).toBeNull()
  expect(texts.size).toBe(0)
})

test('damaged lists are removed, and the pairing stays', async () => {
  await stored.writePairing(pairing)
  stored.writeCatalog(ORIGIN, '{"projects":[],"tarnbots":{},"sessions":[]}')
  texts.set('tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection', '{"hiddenProjectIds":["p"]}')
  expect(stored.readBoot()).toMatchObject({ desktop, catalog: EMPTY_CATALOG, selection: null })
  expect(texts.size).toBe(1)
})

test('an identity belongs to the computer and the pairing that it was made for', () => {
  const { deviceId: _, fingerprint: __, ...older } = identity
  expect(belongsTo(identity, desktop)).toBe(true)
  expect(belongsTo(older, desktop)).toBe(true)
  expect(belongsTo({ ...older, origin: 'http://other' }, desktop)).toBe(false)
  expect(belongsTo({ ...identity, deviceId: 'phone-0' }, desktop)).toBe(false)
})
