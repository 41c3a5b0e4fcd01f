/*
 * Runs `PairingStore` and `isIdentityOfDesktop` against two in-memory maps, `texts` for the normal
 * store and `secretTexts` for the secure one. Tests write through the store's own methods, or put
 * raw text straight into `texts` to imitate damaged or foreign data. They then check the values
 * read back and which keys are left.
 */
import { beforeEach, expect, test } from 'vitest'
import type { KeyValueStore, SecretStore } from '../storageInterfaces'
import { NOTHING_HIDDEN } from './hiddenWorkspaceItems'
import type { Identity, Pairing } from './pairedComputerRecords'
import { EMPTY_WORKSPACE_CATALOG, isIdentityOfDesktop, PairingStore } from './pairingStore'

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
/**
 * `EMPTY_WORKSPACE_CATALOG` has no `push`, so finding `push: false` in a snapshot proves that this
 * text was parsed.
 */
const lists = JSON.stringify({ projects: [], tarnbots: [], sessions: [], push: false })

let texts: Map<string, string>
let secretTexts: Map<string, string>
let pairingStore: PairingStore

beforeEach(() => {
  texts = new Map()
  secretTexts = new Map()
  const store: KeyValueStore = {
    get: key => texts.get(key) ?? null,
    set: (key, text) => void texts.set(key, text),
    remove: key => void texts.delete(key),
    keys: () => [...texts.keys()],
  }
  const secrets: SecretStore = {
    // A missing key must give null, not undefined: `deletePhoneIdentity` compares the value it
    // reads back with `=== null`.
    read: async key => secretTexts.get(key) ?? null,
    write: async (key, text) => void secretTexts.set(key, text),
    remove: async key => void secretTexts.delete(key),
  }
  pairingStore = new PairingStore(store, secrets)
})

test('restores a pairing after a restart, with the credential only in the secure store', async () => {
  await pairingStore.writePairing(pairing)
  pairingStore.writeWorkspaceCatalog(ORIGIN, lists)
  pairingStore.writeHiddenWorkspaceItems(ORIGIN, { ...NOTHING_HIDDEN, hiddenProjectIds: ['p'] })
  // A `Map` keeps insertion order, so the keys appear in the order of the three writes above.
  expect([...texts.keys()]).toEqual([
    'tarn.mobile.pairing',
    'tarn.mobile.http%3A%2F%2Fdesk%3A4870.catalog',
    'tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection',
  ])
  expect([...texts.values()].join()).not.toContain('secret')
  expect(pairingStore.readDataForFirstFrame()).toMatchObject({
    desktop,
    catalog: { push: false },
    rawCatalog: lists,
    selection: { hiddenProjectIds: ['p'] },
    fence: false,
  })
  expect(await pairingStore.readPhoneIdentity()).toEqual(identity)

  // `PairingStore` has no method that writes this key. `clearComputerData` still deletes it,
  // because it selects keys by the computer's prefix and spares only the selection.
  texts.set('tarn.mobile.http%3A%2F%2Fdesk%3A4870.models', 'as another room keeps them')
  pairingStore.clearComputerData(ORIGIN)
  expect([...texts.keys()]).toEqual(['tarn.mobile.pairing', 'tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection'])
})

test('shows no data of a computer while a sign-out from it is unfinished', async () => {
  await pairingStore.writePairing(pairing)
  pairingStore.writeWorkspaceCatalog(ORIGIN, lists)
  pairingStore.markSignOutStarted(desktop)
  expect(texts.has('tarn.mobile.logout.%5B%22http%3A%2F%2Fdesk%3A4870%22%2C%22phone-1%22%5D')).toBe(true)
  expect(pairingStore.readDataForFirstFrame()).toMatchObject({
    desktop,
    catalog: EMPTY_WORKSPACE_CATALOG,
    rawCatalog: null,
    fence: true,
  })
  expect(await pairingStore.deletePhoneIdentity()).toBe(true)
  expect(pairingStore.deletePairingAndComputerData(ORIGIN)).toBe(true)
  // The mark itself lacks the computer's prefix and stays stored. `fence` is false because the
  // mark is looked up only when a pairing record exists.
  expect(pairingStore.readDataForFirstFrame()).toMatchObject({ desktop: null, fence: false })
})

test.each(['not JSON', '[]', '{"fingerprint":""}'])('removes a damaged record: %s', text => {
  texts.set('tarn.mobile.pairing', text)
  expect(pairingStore.readDataForFirstFrame().desktop).toBeNull()
  expect(texts.size).toBe(0)
})

test('removes damaged lists, and keeps the pairing', async () => {
  await pairingStore.writePairing(pairing)
  // `tarnbots` is an object instead of a list, which invalidates the whole catalog, including its
  // valid fields.
  pairingStore.writeWorkspaceCatalog(ORIGIN, '{"projects":[],"tarnbots":{},"sessions":[]}')
  texts.set('tarn.mobile.http%3A%2F%2Fdesk%3A4870.selection', '{"hiddenProjectIds":["p"]}')
  expect(pairingStore.readDataForFirstFrame()).toMatchObject({
    desktop,
    catalog: EMPTY_WORKSPACE_CATALOG,
    selection: null,
  })
  // Only the pairing record is left. The credential is in `secretTexts` and isn't counted here.
  expect(texts.size).toBe(1)
})

test('an identity belongs to the computer and the pairing that it was created for', () => {
  const { deviceId: _, fingerprint: __, ...older } = identity
  expect(isIdentityOfDesktop(identity, desktop)).toBe(true)
  expect(isIdentityOfDesktop(older, desktop)).toBe(true)
  expect(isIdentityOfDesktop({ ...older, origin: 'http://other' }, desktop)).toBe(false)
  // The same computer with an earlier `deviceId` is a different pairing, so its credential must
  // not match.
  expect(isIdentityOfDesktop({ ...identity, deviceId: 'phone-0' }, desktop)).toBe(false)
})
