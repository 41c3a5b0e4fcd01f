// Stores the phone's pairing. The credential is in the secure store, and everything else is in the normal store.
import { addressPart } from '@tarn/shared/addressPart'
import type { Catalog } from '../adapter/workspaceCatalog'
import { workspaceCatalogShape } from '../adapter/workspaceCatalogShape'
import {
  anything,
  id,
  list,
  optional,
  or,
  readJson,
  record,
  type ShapeValidator,
  text,
} from '../shapes/shapes'
import type { KeyValueStore, SecretStore } from '../storageInterfaces'
import { hiddenWorkspaceItemsShape } from './hiddenWorkspaceItems'
import type { Desktop, Identity, Pairing, Selection } from './pairedComputerRecords'
import { pairingScope } from './pairingStorageScope'

const PAIRING_KEY = 'tarn.mobile.pairing'
const IDENTITY_KEY = 'tarn.mobile.identity'
const USED_LINKS_KEY = 'tarn.mobile.pairedBy'
const MAX_USED_LINKS = 8

export const EMPTY_WORKSPACE_CATALOG: Catalog = { projects: [], tarnbots: [], sessions: [] }

/** The data that the first frame is rendered from. */
export interface BootSnapshot {
  desktop: Desktop | null
  catalog: Catalog
  /** The text from which `catalog` was parsed. */
  rawCatalog: string | null
  selection: Selection | null
  /** True if a sign-out from this computer was started but not finished. The pairing must not be restored then. */
  fence: boolean
  /** True if there is no pairing record, but the secure store may still contain a credential. */
  mayHavePairing: boolean
}

export class PairingStore {
  private readonly store: KeyValueStore
  private readonly secrets: SecretStore
  /**
   * JSON text of the user's selection when this window last read or wrote it. If the store contains another text,
   * another window has changed the selection.
   */
  private selectionText: string | null = null

  constructor(store: KeyValueStore, secrets: SecretStore) {
    this.store = store
    this.secrets = secrets
  }

  /** True in browsers whose windows can't share a pairing. Each window then has its own. */
  get isPairingStoredPerWindow(): boolean {
    return this.secrets.isPerWindow === true
  }

  /** Reads the data for the first frame. Never throws. Damaged data is deleted and counts as missing. */
  readDataForFirstFrame(): BootSnapshot {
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
    const catalog = this.readOrRemove(catalogKey(desktop.fingerprint), workspaceCatalogShape)
    return {
      desktop,
      catalog: catalog?.value ?? EMPTY_WORKSPACE_CATALOG,
      rawCatalog: catalog?.text ?? null,
      selection: this.readHiddenWorkspaceItems(desktop.fingerprint),
      fence: false,
      mayHavePairing: false,
    }
  }

  readComputerRecord(): Desktop | null {
    return readJson(desktopShape, this.store.get(PAIRING_KEY), 'kept pairing')
  }

  readHiddenWorkspaceItems(computerFingerprint: string): Selection | null {
    const stored = this.readOrRemove(selectionKey(computerFingerprint), hiddenWorkspaceItemsShape)
    this.selectionText = stored?.text ?? null
    return stored?.value ?? null
  }

  haveHiddenItemsChangedElsewhere(computerFingerprint: string): boolean {
    return this.readTextOrNull(selectionKey(computerFingerprint)) !== this.selectionText
  }

  /**
   * Returns the stored credential, or null only if none is stored. Throws if the phone is locked or the credential is
   * damaged.
   */
  async readPhoneIdentity(): Promise<Identity | null> {
    const text = await this.secrets.read(IDENTITY_KEY)
    if (!text) return null
    const identity = readJson(identityShape, text, 'kept identity')
    if (!identity) throw new Error('The stored identity is damaged')
    return identity
  }

  /**
   * Recreates the computer's record from the credential. A browser that is killed may have saved the new credential,
   * but not yet the record. Returns null if the credential doesn't prove a pairing.
   */
  recreateComputerRecord(credential: Identity): Desktop | null {
    const { origin, fingerprint, deviceId } = credential
    if (!this.secrets.endsWithApp || !deviceId || fingerprint !== origin || !URL.canParse(origin)) return null
    const desktop = createPairedComputerRecord(origin, deviceId)
    return this.readTextOrNull(signOutKey(desktop)) ? null : desktop
  }

  /**
   * Writes the credential first, because a record without one is treated as a leftover. If the pairing can't be
   * completed, the earlier credential is restored. Otherwise `onStored` receives the credential that was replaced.
   */
  async writePairing(
    { desktop, identity }: Pairing,
    isWanted = () => true,
    onStored: (replaced: Identity | null) => void = () => {},
  ): Promise<void> {
    const throwIfUnwanted = () => {
      if (!isWanted()) throw new Error('The pairing was given up')
    }
    const earlierIdentityJson = await this.secrets.read(IDENTITY_KEY).catch(() => null)
    throwIfUnwanted()
    await this.secrets.write(IDENTITY_KEY, JSON.stringify(identity))
    try {
      throwIfUnwanted()
      this.writeComputerRecord(desktop)
    } catch (failure) {
      if (earlierIdentityJson === null) await this.secrets.remove(IDENTITY_KEY)
      else await this.secrets.write(IDENTITY_KEY, earlierIdentityJson)
      throw failure
    }
    onStored(readJson(identityShape, earlierIdentityJson, 'kept identity'))
  }

  /**
   * Hashes of pairing links that were opened outside the app and have been processed, latest first. They are kept after
   * a sign-out.
   */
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
      // If this fails, the next start may process the link again.
    }
  }

  writeComputerRecord(desktop: Desktop): void {
    this.store.set(PAIRING_KEY, JSON.stringify(desktop))
  }

  writeWorkspaceCatalog(computerFingerprint: string, catalogJson: string): void {
    this.store.set(catalogKey(computerFingerprint), catalogJson)
  }

  writeHiddenWorkspaceItems(computerFingerprint: string, selection: Selection): void {
    const text = JSON.stringify(selection)
    this.store.set(selectionKey(computerFingerprint), text)
    this.selectionText = text
  }

  /**
   * Records that a sign-out has started. If the app is closed before the sign-out is complete, the next start finds
   * this record.
   */
  markSignOutStarted(desktop: Desktop): void {
    this.store.set(signOutKey(desktop), '1')
  }

  /** Deletes the credential. Resolves to false if it may still be stored. */
  async deletePhoneIdentity(): Promise<boolean> {
    try {
      await this.secrets.remove(IDENTITY_KEY)
      return (await this.secrets.read(IDENTITY_KEY)) === null
    } catch {
      return false
    }
  }

  /**
   * Deletes the pairing record and all data that is stored for the computer. Returns false if something couldn't be
   * deleted.
   */
  deletePairingAndComputerData(computerFingerprint: string | null): boolean {
    // All data that the app stores for this computer, such as its lists and the user's selection.
    const computerKeys = computerFingerprint === null ? [] : this.storageKeysOfComputer(computerFingerprint)
    return [PAIRING_KEY, ...computerKeys].filter(key => !this.tryRemoveStoredValue(key)).length === 0
  }

  /** Deletes everything that came from the computer. The pairing record and the user's selection stay. */
  clearComputerData(computerFingerprint: string): void {
    for (const key of this.storageKeysOfComputer(computerFingerprint))
      if (key !== selectionKey(computerFingerprint)) this.tryRemoveStoredValue(key)
  }

  private storageKeysOfComputer(computerFingerprint: string): string[] {
    return this.allStorageKeysOrEmpty().filter(key => key.startsWith(keyPrefix(computerFingerprint)))
  }

  private readOrRemove<Value>(
    key: string,
    shape: ShapeValidator<Value>,
  ): { value: Value; text: string } | null {
    const text = this.readTextOrNull(key)
    if (!text) return null
    const value = readJson(shape, text, 'kept pairing')
    if (value === null) this.tryRemoveStoredValue(key)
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

  private tryRemoveStoredValue(key: string): boolean {
    try {
      this.store.remove(key)
      return true
    } catch {
      return false
    }
  }
}

/**
 * Creates the record of a newly paired computer. The host name serves as its name until the computer reports its own.
 */
export const createPairedComputerRecord = (origin: string, deviceId: string): Desktop => ({
  name: new URL(origin).hostname,
  fingerprint: origin,
  addresses: [],
  deviceId,
})

/**
 * Returns whether the credential belongs to the computer. Older credentials contain neither `deviceId` nor
 * `fingerprint`, so a missing field counts as equal.
 */
export function isIdentityOfDesktop(identity: Identity, desktop: Desktop): boolean {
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
