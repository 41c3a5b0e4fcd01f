// The pairing as it outlives the app: the computer's record and its lists in the phone's store, the credential in
// the secure one.
import { addressPart } from '@tarn/shared/addressPart'
import { catalogShape } from '../adapter/catalogShape'
import type { Catalog } from '../adapter/records'
import { anything, id, list, optional, or, readJson, record, type Shape, text } from '../shapes/shapes'
import type { KeyValueStore, SecretStore } from '../storageInterfaces'
import { pairingScope } from './pairingScope'
import type { Desktop, Identity, Pairing, Selection } from './records'
import { workspaceSelectionShape } from './selection'

const PAIRING_KEY = 'tarn.mobile.pairing'
const IDENTITY_KEY = 'tarn.mobile.identity'
const USED_LINKS_KEY = 'tarn.mobile.pairedBy'
const MAX_USED_LINKS = 8

export const EMPTY_WORKSPACE_CATALOG: Catalog = { projects: [], tarnbots: [], sessions: [] }

/** What the first frame is drawn from. */
export interface BootSnapshot {
  desktop: Desktop | null
  catalog: Catalog
  /** The text that `catalog` was read from. */
  rawCatalog: string | null
  selection: Selection | null
  /** A sign-out of this computer began and did not finish: it must not come back as a live pairing. */
  fence: boolean
  /** Nothing is known yet, and the credential may still tell of a pairing. */
  mayHavePairing: boolean
}

export class PairingStore {
  private readonly store: KeyValueStore
  private readonly secrets: SecretStore
  /** What was last read or written here: any other is another window's. */
  private selectionText: string | null = null

  constructor(store: KeyValueStore, secrets: SecretStore) {
    this.store = store
    this.secrets = secrets
  }

  /** The windows of this browser can't share a pairing: each has one of its own. */
  get isPairingPerWindow(): boolean {
    return this.secrets.isPerWindow === true
  }

  /** Never throws. What is damaged is removed. */
  readBootSnapshot(): BootSnapshot {
    const emptySnapshot = {
      desktop: null,
      catalog: EMPTY_WORKSPACE_CATALOG,
      rawCatalog: null,
      selection: null,
      fence: false,
      mayHavePairing: false,
    }
    const desktop = this.readOrRemove(PAIRING_KEY, desktopShape)?.value ?? null
    if (!desktop) return { ...emptySnapshot, mayHavePairing: this.secrets.endsWithApp === true }
    if (this.readTextOrNull(signOutKey(desktop))) return { ...emptySnapshot, desktop, fence: true }
    const catalog = this.readOrRemove(catalogKey(desktop.fingerprint), catalogShape)
    return {
      desktop,
      catalog: catalog?.value ?? EMPTY_WORKSPACE_CATALOG,
      rawCatalog: catalog?.text ?? null,
      selection: this.readWorkspaceSelection(desktop.fingerprint),
      fence: false,
      mayHavePairing: false,
    }
  }

  readDesktop(): Desktop | null {
    return readJson(desktopShape, this.store.get(PAIRING_KEY), 'kept pairing')
  }

  readWorkspaceSelection(fingerprint: string): Selection | null {
    const stored = this.readOrRemove(selectionKey(fingerprint), workspaceSelectionShape)
    this.selectionText = stored?.text ?? null
    return stored?.value ?? null
  }

  hasWorkspaceSelectionChanged(fingerprint: string): boolean {
    return this.readTextOrNull(selectionKey(fingerprint)) !== this.selectionText
  }

  /** Null only when none is stored; a locked phone or a damaged one throws. */
  async readIdentity(): Promise<Identity | null> {
    const text = await this.secrets.read(IDENTITY_KEY)
    if (!text) return null
    const identity = readJson(identityShape, text, 'kept identity')
    if (!identity) throw new Error('The stored identity is damaged')
    return identity
  }

  /**
   * The computer that a credential was made for, where its record is missing or still that of an earlier one: browsers
   * write records late, and one that was killed has only the credential. Null where that proves nothing.
   */
  desktopFromIdentity(identity: Identity): Desktop | null {
    const { origin, fingerprint, deviceId } = identity
    if (!this.secrets.endsWithApp || !deviceId || fingerprint !== origin || !URL.canParse(origin)) return null
    const desktop = createPairedComputerRecord(origin, deviceId)
    return this.readTextOrNull(signOutKey(desktop)) ? null : desktop
  }

  /**
   * The credential goes first: a record without one is only a leftover. When the record can't be written, or the new
   * pairing isn't wanted any more, the earlier one keeps its credential. Nothing comes between the record and `onStored`,
   * which is handed the credential that was replaced.
   */
  async writePairing(
    { desktop, identity }: Pairing,
    isWanted = () => true,
    onStored: (replaced: Identity | null) => void = () => {},
  ): Promise<void> {
    const check = () => {
      if (!isWanted()) throw new Error('The pairing was given up')
    }
    const earlier = await this.secrets.read(IDENTITY_KEY).catch(() => null)
    check()
    await this.secrets.write(IDENTITY_KEY, JSON.stringify(identity))
    try {
      check()
      this.writeDesktop(desktop)
    } catch (failure) {
      if (earlier === null) await this.secrets.remove(IDENTITY_KEY)
      else await this.secrets.write(IDENTITY_KEY, earlier)
      throw failure
    }
    onStored(readJson(identityShape, earlier, 'kept identity'))
  }

  /** The links from outside that are done with, the last one first. They stay when the phone is signed out. */
  usedPairingLinkHashes(): readonly string[] {
    return this.readTextOrNull(USED_LINKS_KEY)?.split('\n') ?? []
  }

  addUsedPairingLinkHash(linkHash: string): void {
    try {
      this.store.set(
        USED_LINKS_KEY,
        [linkHash, ...this.usedPairingLinkHashes()].slice(0, MAX_USED_LINKS).join('\n'),
      )
    } catch {
      // The next start may try the link again.
    }
  }

  writeDesktop(desktop: Desktop): void {
    this.store.set(PAIRING_KEY, JSON.stringify(desktop))
  }

  writeCatalog(fingerprint: string, text: string): void {
    this.store.set(catalogKey(fingerprint), text)
  }

  writeWorkspaceSelection(fingerprint: string, selection: Selection): void {
    const text = JSON.stringify(selection)
    this.store.set(selectionKey(fingerprint), text)
    this.selectionText = text
  }

  /** From now on the next start knows that this computer is being signed out. */
  markSignOutStarted(desktop: Desktop): void {
    this.store.set(signOutKey(desktop), '1')
  }

  /** False when the credential may still be there. */
  async deleteIdentity(): Promise<boolean> {
    try {
      await this.secrets.remove(IDENTITY_KEY)
      return (await this.secrets.read(IDENTITY_KEY)) === null
    } catch {
      return false
    }
  }

  /** The record and the lists; false when the store would not let go of something. */
  deleteDesktop(fingerprint: string | null): boolean {
    // Its lists, what is chosen of them, and what other rooms keep under its name.
    const computerKeys = fingerprint === null ? [] : this.storageKeysOfComputer(fingerprint)
    return [PAIRING_KEY, ...computerKeys].filter(key => !this.tryRemoveKey(key)).length === 0
  }

  /** All that the computer has told; what the user chose there stays, as the record does. */
  clearComputerData(fingerprint: string): void {
    for (const key of this.storageKeysOfComputer(fingerprint))
      if (key !== selectionKey(fingerprint)) this.tryRemoveKey(key)
  }

  private storageKeysOfComputer(fingerprint: string): string[] {
    return this.allStorageKeysOrEmpty().filter(key => key.startsWith(keyPrefix(fingerprint)))
  }

  private readOrRemove<Value>(key: string, shape: Shape<Value>): { value: Value; text: string } | null {
    const text = this.readTextOrNull(key)
    if (!text) return null
    const value = readJson(shape, text, 'kept pairing')
    if (value === null) this.tryRemoveKey(key)
    return value === null ? null : { value, text }
  }

  private allStorageKeysOrEmpty(): string[] {
    try {
      return this.store.keys()
    } catch {
      return []
    }
  }

  private readTextOrNull(key: string): string | null {
    try {
      return this.store.get(key)
    } catch {
      return null
    }
  }

  private tryRemoveKey(key: string): boolean {
    try {
      this.store.remove(key)
      return true
    } catch {
      return false
    }
  }
}

/** As it is known until the computer tells more of itself. */
export const createPairedComputerRecord = (origin: string, deviceId: string): Desktop => ({
  name: new URL(origin).hostname,
  fingerprint: origin,
  addresses: [],
  deviceId,
})

/** An older identity names neither device nor fingerprint. */
export function isCredentialOfComputer(identity: Identity, desktop: Desktop): boolean {
  return (
    identity.origin === desktop.fingerprint &&
    (identity.deviceId ?? desktop.deviceId) === desktop.deviceId &&
    (identity.fingerprint ?? desktop.fingerprint) === desktop.fingerprint
  )
}

const keyPrefix = (fingerprint: string) => `tarn.mobile.${addressPart(fingerprint)}.`
const catalogKey = (fingerprint: string) => `${keyPrefix(fingerprint)}catalog`
const selectionKey = (fingerprint: string) => `${keyPrefix(fingerprint)}selection`
const signOutKey = (desktop: Desktop) => `tarn.mobile.logout.${addressPart(pairingScope(desktop))}`

const desktopShape = record<Desktop>({
  name: or(text, ''),
  fingerprint: id,
  addresses: or(list(text), []),
  deviceId: or(text, ''),
})

const identityShape = record<Identity>({
  origin: id,
  bearer: id,
  expiresAt: anything,
  deviceId: optional(text),
  fingerprint: optional(text),
})
