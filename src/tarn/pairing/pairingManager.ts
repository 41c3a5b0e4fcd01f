// Manages the phone's only pairing: how it begins, how it is replaced by another computer, and how it ends. The pairing
// may change while a step waits for the network or the secure store. The step then drops its result.
import { t } from '@/i18n'
import { SIGN_OUT_UNFINISHED_TEXT } from '@/i18n/failures/knownFailureMessages'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import type { Clock } from '../clock'
import { withTimeout } from '../clock'
import { TarnRpcError } from '../link/requestErrors'
import type { PlatformHttpClient } from '../platformHttpClient'
import { recordOrEmpty } from '../tools/payloadValues'
import { IncomingPairingLinks, type PairingOutcome } from './incomingPairingLinks'
import type { Desktop, Identity, Pairing, Selection } from './pairedComputerRecords'
import { parsePairingLink } from './pairingLink'
import { bindPairingScope, pairingScope } from './pairingStorageScope'
import {
  type BootSnapshot,
  createPairedComputerRecord,
  isIdentityOfDesktop,
  type PairingStore,
} from './pairingStore'
import {
  isPairingCodeAlreadyUsedError,
  type PairingGrant,
  redeemPairingLink,
  waitForNetworkPermission,
} from './redeemPairingLink'

const NOT_RESTORED = 'Could not restore the connection to Tarn. Sign in again.'

const REVOKE_TIMEOUT_MS = 8000

/** Events that change what screens show of the connection. */
export type PairingEvent =
  | { kind: 'restored'; pairing: Pairing }
  /** The stored data can't be used. Without an `error`, screens continue to show the previous error. */
  | { kind: 'not restored'; error?: string; needsSignOut: boolean }
  | { kind: 'pairing' }
  | { kind: 'paired'; pairing: Pairing; selection: Selection | null }
  | { kind: 'not paired'; error: string }
  /** The phone has disconnected from the computer. Revoking the credential and deleting data continue. */
  | { kind: 'signing out' }
  | { kind: 'signed out' }
  | { kind: 'not signed out'; error: string }
  /** No pairing and no sign-out is running any more. */
  | { kind: 'settled' }

export interface PairingDependencies {
  clock: Clock
  http: PlatformHttpClient
  pairingStore: PairingStore
  /** The name that the owner has given to the phone. */
  phoneName(): string | null
  newId(): string
  /** Resolves once the app is in the foreground. */
  whenInForeground(): Promise<void>
  /** Asks the user before a link from outside pairs the phone, or moves it away from another computer. */
  confirmPairing(host: string, currentDesktop: Desktop | null): Promise<boolean>
  /** Whether the paired computer has removed this phone. */
  isPhoneRemoved(): boolean
  /** The origin that the app was loaded from; null for an installed one. */
  readonly appOrigin: string | null
  /** Whether the system may pass the link of an earlier start to the app again. */
  readonly repeatsLaunchLink?: boolean
  onEvent(event: PairingEvent): void
  /** Closes the link to a computer, and everything that depends on it. */
  releaseAdapter(pairing: Pairing): void
  /**
   * Deletes what other parts of the app store for a computer, such as its conversations and its list of apps. Pass true
   * as `keepsChoices` unless the user has signed out. `UNCONFIRMED_CHOICES` then stay stored.
   */
  forgetComputer(fingerprint: string, keepsChoices?: boolean): void
  /** Loads the lists of a newly paired computer. Never rejects. */
  refresh(): Promise<void>
  log(line: string): void
}

export class PairingManager {
  private activePairing: Pairing | null = null
  /**
   * Increased whenever the pairing changes. A step that is still running can then notice that its result is outdated.
   */
  private generation = 0
  /** The last task for the secure store. Each task waits for the one before it. */
  private storeQueue: Promise<unknown> = Promise.resolve()
  private resolveRestored: (restored: Promise<void>) => void = () => {}
  /** Pending from the start, so that a link that arrives before `restorePairing` waits for the stored pairing. */
  private restored = new Promise<void>(resolve => {
    this.resolveRestored = resolve
  })
  /** Cancels the current pairing attempt. Null once the phone belongs to the new computer. */
  private cancelAttempt: (() => void) | null = null
  /** Credentials of failed or cancelled pairings, which still have to be revoked. */
  private unusedGrants: PairingGrant[] = []
  private currentSignOut: Promise<void> | null = null
  /** The pairing that an unfinished sign-out still has to revoke. */
  private unfinishedSignOut: Pairing | null = null
  /** A stored computer whose pairing hasn't been restored. The phone may still have to sign out of it. */
  private unrestoredDesktop: Desktop | null = null
  private readonly incomingPairings: IncomingPairingLinks
  private readonly dependencies: PairingDependencies

  constructor(dependencies: PairingDependencies) {
    this.dependencies = dependencies
    this.incomingPairings = new IncomingPairingLinks({
      ...dependencies,
      pair: (linkText, isStillPaired) => {
        // The user may have opened this link because the computer of an earlier one doesn't respond.
        this.cancelPairing()
        return this.startPairing(linkText, () => !isStillPaired())
      },
      currentDesktop: async () => (await this.whenRestored())?.desktop ?? this.unrestoredDesktop,
      isPaired: () => this.activePairing !== null && !dependencies.isPhoneRemoved(),
    })
  }

  /** Needed for every request to the computer. Null while unpaired. */
  get current(): Pairing | null {
    return this.activePairing
  }

  /** Like `current`, but waits until the stored pairing has been loaded. */
  async whenRestored(): Promise<Pairing | null> {
    await this.restored
    return this.activePairing
  }

  /** Restores the stored pairing once its credential has been loaded. */
  restorePairing({ desktop, fence, mayHavePairing }: BootSnapshot): Promise<void> {
    bindPairingScope(desktop && !fence ? pairingScope(desktop) : null)
    this.unrestoredDesktop = desktop
    const restored =
      (desktop && !fence) || mayHavePairing ? this.restorePairingFromCredential(desktop) : Promise.resolve()
    this.resolveRestored(restored)
    this.restored = restored
    return restored
  }

  /** True if the phone is now paired with the computer that showed this code. Never rejects. */
  async pair(linkText: string): Promise<boolean> {
    if (this.currentSignOut) return false
    return (await this.startPairing(linkText, () => true)) === 'paired'
  }

  /** For links that other apps and web pages open. Throws if the text isn't a pairing link. */
  redeemIncomingPairing(linkText: string, isLinkOpenedNow = false): Promise<PairingOutcome> {
    return this.incomingPairings.redeemIncomingPairing(linkText, isLinkOpenedNow)
  }

  /** Cancels the current attempt. The phone stays with its computer, even if a response arrives later. */
  cancelPairing(): void {
    if (!this.cancelAttempt) return
    this.cancelAttempt()
    this.cancelAttempt = null
    this.revokeUnusedCredentialsIfIdle()
  }

  /**
   * Disconnects at once. Then the computer is asked to revoke the credential, while the phone deletes it. Rejects if
   * neither is certain, and the next call tries again.
   */
  signOut(): Promise<void> {
    if (this.currentSignOut) return this.currentSignOut
    const target = this.deactivateCurrentPairing() ?? this.unfinishedSignOut
    this.dependencies.onEvent({ kind: 'signing out' })
    this.currentSignOut = this.finishSignOut(target).finally(() => {
      this.currentSignOut = null
      this.revokeUnusedCredentialsIfIdle()
    })
    return this.currentSignOut
  }

  /** Saves a change of the computer's record, unless the phone has moved to another computer. */
  savePairedComputer(pairing: Pairing): void {
    if (this.activePairing !== pairing || this.wasReplacedByOtherWindow(pairing)) return
    this.dependencies.pairingStore.writeComputerRecord(pairing.desktop)
  }

  /** Whether another window of the browser has paired since. */
  wasReplacedByOtherWindow({ desktop }: Pairing): boolean {
    const stored = this.dependencies.pairingStore.readComputerRecord()
    return stored !== null && pairingScope(stored) !== pairingScope(desktop)
  }

  dispose(): void {
    this.deactivateCurrentPairing()
  }

  private async restorePairingFromCredential(desktop: Desktop | null): Promise<void> {
    const { pairingStore, onEvent, whenInForeground } = this.dependencies
    const { generation } = this
    const isPairingUnchanged = () => this.generation === generation
    try {
      // The secure store may be inaccessible while the phone is locked. Try again when the app is in the foreground.
      const identity = await pairingStore.readPhoneIdentity().catch(async () => {
        await whenInForeground()
        return pairingStore.readPhoneIdentity()
      })
      if (!isPairingUnchanged()) return
      if (identity && desktop && isIdentityOfDesktop(identity, desktop)) {
        this.unrestoredDesktop = null
        this.activePairing = { desktop, identity }
        onEvent({ kind: 'restored', pairing: this.activePairing })
        return
      }
      const recreatedDesktop = identity && pairingStore.recreateComputerRecord(identity)
      if (recreatedDesktop) {
        this.unrestoredDesktop = null
        this.activePairing = { desktop: recreatedDesktop, identity }
        pairingStore.writeComputerRecord(recreatedDesktop)
        bindPairingScope(pairingScope(recreatedDesktop))
        onEvent({
          kind: 'paired',
          pairing: this.activePairing,
          selection: pairingStore.readHiddenWorkspaceItems(recreatedDesktop.fingerprint),
        })
        return
      }
      bindPairingScope(null)
      if (identity && desktop) {
        onEvent({ kind: 'not restored', error: t(SIGN_OUT_UNFINISHED_TEXT), needsSignOut: true })
      } else {
        this.unrestoredDesktop = null
        onEvent({ kind: 'not restored', needsSignOut: false })
        if (desktop) await this.deleteDesktopDataIfUnpaired(desktop, isPairingUnchanged)
      }
    } catch {
      if (!isPairingUnchanged()) return
      if (desktop) onEvent({ kind: 'not restored', error: NOT_RESTORED, needsSignOut: true })
      else onEvent({ kind: 'not restored', needsSignOut: false })
    }
  }

  private startPairing(linkText: string, shouldReportFailure: () => boolean): Promise<PairingOutcome> {
    if (this.cancelAttempt) return Promise.resolve('failed')
    return new Promise(resolve => {
      const cancel = () => resolve('declined')
      this.cancelAttempt = cancel
      this.dependencies.onEvent({ kind: 'pairing' })
      this.redeem(linkText, shouldReportFailure, () => this.cancelAttempt === cancel).then(resolve)
    })
  }

  private async redeem(
    linkText: string,
    shouldReportFailure: () => boolean,
    isWanted: () => boolean,
  ): Promise<PairingOutcome> {
    const { dependencies } = this
    let grant: PairingGrant | null = null
    try {
      await this.restored
      // The user may open the link of another computer while the phone is still signing out.
      await this.currentSignOut?.catch(() => {})
      if (!isWanted()) return 'declined'
      const link = parsePairingLink(linkText)
      await waitForNetworkPermission(dependencies, link)
      if (!isWanted()) return 'declined'
      grant = await redeemPairingLink(dependencies, link, this.phoneName())
      const pairing = await this.activatePairing(grant, isWanted)
      await dependencies.refresh()
      return this.activePairing === pairing ? 'paired' : 'failed'
    } catch (failure) {
      if (grant) this.unusedGrants.push(grant)
      if (!isWanted()) return 'declined'
      // Log only the messages of the app's own errors. Other errors may quote the computer's response, which contains
      // the token.
      const detail = failure instanceof TarnRpcError ? `: ${failure.message}` : ''
      dependencies.log(`[mobile] pairing failed${detail}`)
      if (shouldReportFailure()) dependencies.onEvent({ kind: 'not paired', error: plainFailure(failure) })
      // Report a code that was already used as "paired". Otherwise, the link would be tried again at every start.
      else if (isPairingCodeAlreadyUsedError(failure)) return 'paired'
      return 'failed'
    } finally {
      if (isWanted()) this.cancelAttempt = null
      this.revokeUnusedCredentialsIfIdle()
    }
  }

  /** Stores the new pairing, makes it the current one, and revokes the credential that it replaces. */
  private async activatePairing(
    { origin, bearer, expiresAt }: PairingGrant,
    isWanted: () => boolean,
  ): Promise<Pairing> {
    const { pairingStore, newId, onEvent, releaseAdapter } = this.dependencies
    const deviceId = newId()
    const pairing: Pairing = {
      desktop: createPairedComputerRecord(origin, deviceId),
      identity: { origin, bearer, expiresAt, deviceId, fingerprint: origin },
    }
    const onStored = (replaced: Identity | null) => {
      if (this.activePairing) releaseAdapter(this.activePairing)
      // `replaced` may be the credential of another window that has paired since.
      const replacedIdentity = replaced ?? this.activePairing?.identity
      // Scanning a code twice in a row returns the same credential, which must not be revoked.
      if (replacedIdentity && replacedIdentity.bearer !== bearer) void this.revokeCredential(replacedIdentity)
      this.generation++
      this.activePairing = pairing
      this.cancelAttempt = null
      this.clearPendingSignOut()
      bindPairingScope(pairingScope(pairing.desktop))
      onEvent({ kind: 'paired', pairing, selection: pairingStore.readHiddenWorkspaceItems(origin) })
    }
    await this.enqueue(() => pairingStore.writePairing(pairing, isWanted, onStored))
    return pairing
  }

  private deactivateCurrentPairing(): Pairing | null {
    const pairing = this.activePairing
    this.cancelPairing()
    this.generation++
    this.activePairing = null
    bindPairingScope(null)
    if (pairing) this.dependencies.releaseAdapter(pairing)
    return pairing
  }

  private async finishSignOut(pairingToRevoke: Pairing | null): Promise<void> {
    const { onEvent } = this.dependencies
    try {
      const pairing = pairingToRevoke ?? (await this.storedPairingToRevoke())
      if (pairing) await this.revokeAndDelete(pairing)
      this.clearPendingSignOut()
      onEvent({ kind: 'signed out' })
    } catch {
      const error = t(SIGN_OUT_UNFINISHED_TEXT)
      onEvent({ kind: 'not signed out', error })
      throw new Error(error)
    }
  }

  /** Finds out which computer to sign out of after a restart. Null if there is no credential left to revoke. */
  private async storedPairingToRevoke(): Promise<Pairing | null> {
    const { pairingStore } = this.dependencies
    await this.storeQueue
    const desktop = this.unrestoredDesktop ?? pairingStore.readComputerRecord()
    const identity = await pairingStore.readPhoneIdentity()
    if (identity && desktop) return { desktop, identity }
    if (identity) throw new Error('A credential without a computer')
    this.deleteDesktopData(desktop)
    return null
  }

  private async revokeAndDelete(pairing: Pairing): Promise<void> {
    const { pairingStore, log } = this.dependencies
    this.unfinishedSignOut = pairing
    const { identity } = pairing
    const revoking = [this.revokeCredential(identity)]
    const isDeleted = await this.enqueue(async () => {
      // Also revoke a credential that was stored after this sign-out began, or by another window.
      const storedIdentity = await pairingStore.readPhoneIdentity().catch(() => null)
      if (storedIdentity && storedIdentity.bearer !== identity.bearer)
        revoking.push(this.revokeCredential(storedIdentity))
      try {
        pairingStore.markSignOutStarted(pairing.desktop)
      } catch {
        // The mark is only needed if the app restarts before the sign-out has finished.
      }
      return pairingStore.deletePhoneIdentity()
    })
    if (!isDeleted) log('[mobile] the session key could not be removed')
    // Keep the record of the computer while the credential may still be valid. After a restart, it tells the app which
    // computer to sign out of.
    const areRevoked = Promise.all(revoking).then(each => each.every(Boolean))
    if (!isDeleted && !(await areRevoked)) throw new Error('The credential may still be good')
    this.deleteDesktopData(pairing.desktop)
    await areRevoked
  }

  private deleteDesktopData(desktop: Desktop | null, keepsChoices = false): void {
    const { pairingStore, forgetComputer, log } = this.dependencies
    if (desktop) forgetComputer(desktop.fingerprint, keepsChoices)
    if (!pairingStore.deletePairingAndComputerData(desktop?.fingerprint ?? null)) {
      log('[mobile] local data is cleared at the next start')
    }
  }

  /**
   * Deletes the record of a computer that has no credential. An interrupted pairing or sign-out can leave such a record
   * behind. In browsers that can't store the credential, every reload does, although the user hasn't signed out.
   */
  private deleteDesktopDataIfUnpaired(desktop: Desktop, isPairingUnchanged: () => boolean): Promise<void> {
    return this.enqueue(async () => {
      const { pairingStore } = this.dependencies
      const identity = await pairingStore.readPhoneIdentity()
      if (!identity && isPairingUnchanged())
        this.deleteDesktopData(desktop, pairingStore.isPairingStoredPerWindow)
    }).catch(() => {})
  }

  /** Resolves to true if the computer has confirmed that the credential is revoked. Never rejects. */
  private async revokeCredential(identity: Identity): Promise<boolean> {
    const { http, clock } = this.dependencies
    const controller = new AbortController()
    const revoked = http
      .platformFetch(`${identity.origin}/api/auth/logout`, {
        method: 'POST',
        headers: { authorization: `Bearer ${identity.bearer}` },
        signal: controller.signal,
      })
      .then(async response => response.ok && recordOrEmpty(await response.json()).revoked === true)
    return withTimeout(clock, REVOKE_TIMEOUT_MS, revoked, () => new Error('No answer'))
      .catch(() => false)
      .finally(() => controller.abort())
  }

  private clearPendingSignOut(): void {
    this.unfinishedSignOut = null
    this.unrestoredDesktop = null
  }

  /**
   * Called when a pairing attempt or a sign-out has ended. If no other is running, revokes unused credentials and
   * reports "settled".
   */
  private revokeUnusedCredentialsIfIdle(): void {
    if (this.cancelAttempt || this.currentSignOut) return
    // Don't revoke the credential in use. A cancelled attempt has the same credential if its code was scanned again.
    const grantsToRevoke = this.unusedGrants
      .splice(0)
      .filter(({ bearer }) => bearer !== this.activePairing?.identity.bearer)
    for (const grant of grantsToRevoke) void this.revokeCredential(grant)
    this.dependencies.onEvent({ kind: 'settled' })
  }

  private phoneName(): string {
    try {
      return this.dependencies.phoneName()?.trim() || 'Phone'
    } catch {
      return 'Phone'
    }
  }

  private enqueue<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.storeQueue.then(work)
    this.storeQueue = done.catch(() => {})
    return done
  }
}
