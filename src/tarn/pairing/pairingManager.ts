// The phone's one pairing: how it begins, gives way to another computer, and ends. Each step waits for the secure
// store or the network, and the next one may begin meanwhile: so every step notes which pairing it works for and
// drops its outcome when that is no longer the one.
import { t } from '@/i18n'
import { SIGN_OUT_UNFINISHED_TEXT } from '@/i18n/failures/failurePatterns'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { Clock } from '../clock'
import { withTimeout } from '../clock'
import { TarnRpcError } from '../link/failures'
import type { PlatformHttpClient } from '../platformFetch'
import { asRecord } from '../tools/payloadValues'
import { IncomingPairingLinks, type PairingOutcome } from './incomingPairingLinks'
import { parsePairingLink } from './pairingLink'
import { bindPairingScope, pairingScope } from './pairingScope'
import {
  type BootSnapshot,
  createPairedComputerRecord,
  isCredentialOfComputer,
  type PairingStore,
} from './pairingStore'
import type { Desktop, Identity, Pairing, Selection } from './records'
import {
  isPairingCodeAlreadyUsedError,
  type PairingGrant,
  redeemPairingLink,
  waitForNetworkPermission,
} from './redeemPairingLink'

const NOT_RESTORED = 'Could not restore the connection to Tarn. Sign in again.'

const REVOKE_TIMEOUT_MS = 8000

/** What the screens' state has to follow. */
export type PairingEvent =
  | { kind: 'restored'; pairing: Pairing }
  /** What was stored is of no use. `error` stays as it was when it is absent. */
  | { kind: 'not restored'; error?: string; needsSignOut: boolean }
  | { kind: 'pairing' }
  | { kind: 'paired'; pairing: Pairing; selection: Selection | null }
  | { kind: 'not paired'; error: string }
  /** The phone has let go of the computer; revoking and clearing go on. */
  | { kind: 'signing out' }
  | { kind: 'signed out' }
  | { kind: 'not signed out'; error: string }
  /** Nothing of this is under way any more. */
  | { kind: 'settled' }

export interface PairingServices {
  clock: Clock
  http: PlatformHttpClient
  pairingStore: PairingStore
  /** As the phone's owner named it. */
  phoneName(): string | null
  newId(): string
  /** Resolves once the user looks at the app. */
  whenInForeground(): Promise<void>
  /** Asks the user before a link from outside pairs the phone, or moves it away from another computer. */
  confirmPairing(host: string, currentDesktop: Desktop | null): Promise<boolean>
  /** The origin that the app was loaded from; null for an installed one. */
  readonly appOrigin: string | null
  /** Whether the link that started the app may be that of an earlier start. */
  readonly repeatsLaunchLink?: boolean
  onEvent(event: PairingEvent): void
  /** Ends the link to a computer and everything that lives on it. */
  releaseAdapter(pairing: Pairing): void
  /** Forgets what other rooms keep of a computer: its conversations and its list of apps. */
  forgetComputer(fingerprint: string): void
  /** The first look at the new computer's workspace; never rejects. */
  refresh(): Promise<void>
  log(line: string): void
}

export class PairingManager {
  private activePairing: Pairing | null = null
  /** Raised whenever the pairing changes hands. */
  private generation = 0
  /** Tail of the work on the secure store, which must not overtake itself. */
  private storeQueue: Promise<unknown> = Promise.resolve()
  private resolveRestored: (restored: Promise<void>) => void = () => {}
  /** Pending from the first moment on: a link that comes before `restore` must not find an unpaired phone. */
  private restored = new Promise<void>(resolve => {
    this.resolveRestored = resolve
  })
  /** Gives up the pairing under way. Null once the phone belongs to the new computer. */
  private cancelAttempt: (() => void) | null = null
  /** Credentials of pairings that came to nothing. */
  private unusedGrants: PairingGrant[] = []
  private currentSignOut: Promise<void> | null = null
  /** What a sign-out that did not finish still has to revoke. */
  private unfinishedSignOut: Pairing | null = null
  /** A stored computer that may need a sign-out before it is forgotten. */
  private strandedDesktop: Desktop | null = null
  private readonly incomingPairings: IncomingPairingLinks
  private readonly services: PairingServices

  constructor(services: PairingServices) {
    this.services = services
    this.incomingPairings = new IncomingPairingLinks({
      ...services,
      pair: (linkText, isSameComputer) => this.startPairing(linkText, !isSameComputer),
      currentDesktop: async () => (await this.whenRestored())?.desktop ?? this.strandedDesktop,
    })
  }

  /** What every call to the computer goes through; null while unpaired. */
  get current(): Pairing | null {
    return this.activePairing
  }

  /** The same, once it is known whether there is one. */
  async whenRestored(): Promise<Pairing | null> {
    await this.restored
    return this.activePairing
  }

  /** Brings the stored pairing back to life once its credential has been read. */
  restore({ desktop, fence, mayHavePairing }: BootSnapshot): Promise<void> {
    bindPairingScope(desktop && !fence ? pairingScope(desktop) : null)
    this.strandedDesktop = desktop
    const restored =
      (desktop && !fence) || mayHavePairing ? this.restorePairingFromCredential(desktop) : Promise.resolve()
    this.resolveRestored(restored)
    this.restored = restored
    return restored
  }

  /** True when the phone now belongs to the computer that showed this code. Never rejects. */
  async pair(linkText: string): Promise<boolean> {
    return (await this.startPairing(linkText, true)) === 'paired'
  }

  /** The way in for links that other apps and web pages open. Throws when the text is no pairing link. */
  redeemIncomingPairing(linkText: string, isOpenedNow = false): Promise<PairingOutcome> {
    return this.incomingPairings.redeemIncomingPairing(linkText, isOpenedNow)
  }

  /** Whoever gives up stays where he is: an answer that comes later changes nothing. */
  cancelPairing(): void {
    if (!this.cancelAttempt) return
    this.cancelAttempt()
    this.cancelAttempt = null
    this.revokeUnusedGrantsIfIdle()
  }

  /**
   * Leaves the computer: the phone lets go at once, then the computer is asked to revoke the credential while the
   * phone deletes it. Rejects when neither is certain; the next call tries the same pairing again.
   */
  signOut(): Promise<void> {
    if (this.currentSignOut) return this.currentSignOut
    const target = this.deactivatePairing() ?? this.unfinishedSignOut
    this.services.onEvent({ kind: 'signing out' })
    this.currentSignOut = this.finishSignOut(target).finally(() => {
      this.currentSignOut = null
      this.revokeUnusedGrantsIfIdle()
    })
    return this.currentSignOut
  }

  /** Keeps a change of the record, unless the phone has moved to another computer. */
  savePairedComputer(pairing: Pairing): void {
    if (this.activePairing !== pairing || this.isReplacedByOtherWindow(pairing)) return
    this.services.pairingStore.writeDesktop(pairing.desktop)
  }

  /** Another window of the browser has paired since. */
  isReplacedByOtherWindow({ desktop }: Pairing): boolean {
    const stored = this.services.pairingStore.readDesktop()
    return stored !== null && pairingScope(stored) !== pairingScope(desktop)
  }

  dispose(): void {
    this.deactivatePairing()
  }

  private async restorePairingFromCredential(desktop: Desktop | null): Promise<void> {
    const { pairingStore, onEvent, whenInForeground } = this.services
    const { generation } = this
    const isCurrent = () => this.generation === generation
    try {
      // Phones also start apps while they are locked, and then keep their secrets to themselves.
      const identity = await pairingStore.readIdentity().catch(async () => {
        await whenInForeground()
        return pairingStore.readIdentity()
      })
      if (!isCurrent()) return
      if (identity && desktop && isCredentialOfComputer(identity, desktop)) {
        this.strandedDesktop = null
        this.activePairing = { desktop, identity }
        onEvent({ kind: 'restored', pairing: this.activePairing })
        return
      }
      const newer = identity && pairingStore.desktopFromIdentity(identity)
      if (newer) {
        this.strandedDesktop = null
        this.activePairing = { desktop: newer, identity }
        pairingStore.writeDesktop(newer)
        bindPairingScope(pairingScope(newer))
        onEvent({
          kind: 'paired',
          pairing: this.activePairing,
          selection: pairingStore.readWorkspaceSelection(newer.fingerprint),
        })
        return
      }
      bindPairingScope(null)
      if (identity && desktop) {
        onEvent({ kind: 'not restored', error: t(SIGN_OUT_UNFINISHED_TEXT), needsSignOut: true })
      } else {
        this.strandedDesktop = null
        onEvent({ kind: 'not restored', needsSignOut: false })
        if (desktop) await this.deleteLeftoverDesktop(desktop, isCurrent)
      }
    } catch {
      if (!isCurrent()) return
      if (desktop) onEvent({ kind: 'not restored', error: NOT_RESTORED, needsSignOut: true })
      else onEvent({ kind: 'not restored', needsSignOut: false })
    }
  }

  private startPairing(linkText: string, shouldReportFailure: boolean): Promise<PairingOutcome> {
    if (this.cancelAttempt || this.currentSignOut) return Promise.resolve('failed')
    return new Promise(resolve => {
      const cancel = () => resolve('declined')
      this.cancelAttempt = cancel
      this.services.onEvent({ kind: 'pairing' })
      this.redeem(linkText, shouldReportFailure, () => this.cancelAttempt === cancel).then(resolve)
    })
  }

  private async redeem(
    text: string,
    reportsFailure: boolean,
    isWanted: () => boolean,
  ): Promise<PairingOutcome> {
    const { services } = this
    let grant: PairingGrant | null = null
    try {
      await this.restored
      if (!isWanted()) return 'declined'
      const link = parsePairingLink(text)
      await waitForNetworkPermission(services, link)
      if (!isWanted()) return 'declined'
      grant = await redeemPairingLink(services, link, this.phoneName())
      const pairing = await this.adopt(grant, isWanted)
      await services.refresh()
      return this.activePairing === pairing ? 'paired' : 'failed'
    } catch (failure) {
      if (grant) this.unusedGrants.push(grant)
      if (!isWanted()) return 'declined'
      // Any other failure may quote the computer's reply, and with it the token.
      const known = failure instanceof TarnRpcError ? `: ${failure.message}` : ''
      services.log(`[mobile] pairing failed${known}`)
      if (reportsFailure) services.onEvent({ kind: 'not paired', error: plainFailure(failure) })
      // The link has done its work, and would come back at every start.
      else if (isPairingCodeAlreadyUsedError(failure)) return 'paired'
      return 'failed'
    } finally {
      if (isWanted()) this.cancelAttempt = null
      this.revokeUnusedGrantsIfIdle()
    }
  }

  private async adopt(
    { origin, bearer, expiresAt }: PairingGrant,
    isWanted: () => boolean,
  ): Promise<Pairing> {
    const { pairingStore, newId, onEvent, releaseAdapter } = this.services
    const deviceId = newId()
    const pairing: Pairing = {
      desktop: createPairedComputerRecord(origin, deviceId),
      identity: { origin, bearer, expiresAt, deviceId, fingerprint: origin },
    }
    const onStored = (replaced: Identity | null) => {
      if (this.activePairing) releaseAdapter(this.activePairing)
      // Not always that of this window: another one may have paired since.
      const replacedIdentity = replaced ?? this.activePairing?.identity
      // A code that is read twice in a row brings the same credential again: it must not be revoked.
      if (replacedIdentity && replacedIdentity.bearer !== bearer) void this.revokeCredential(replacedIdentity)
      this.generation++
      this.activePairing = pairing
      this.cancelAttempt = null
      this.clearPairingsToSignOut()
      bindPairingScope(pairingScope(pairing.desktop))
      onEvent({ kind: 'paired', pairing, selection: pairingStore.readWorkspaceSelection(origin) })
    }
    await this.enqueue(() => pairingStore.writePairing(pairing, isWanted, onStored))
    return pairing
  }

  private deactivatePairing(): Pairing | null {
    const pairing = this.activePairing
    this.cancelPairing()
    this.generation++
    this.activePairing = null
    bindPairingScope(null)
    if (pairing) this.services.releaseAdapter(pairing)
    return pairing
  }

  private async finishSignOut(pairingToRevoke: Pairing | null): Promise<void> {
    const { onEvent } = this.services
    try {
      const pairing = pairingToRevoke ?? (await this.storedPairingToRevoke())
      if (pairing) await this.revokeAndDelete(pairing)
      this.clearPairingsToSignOut()
      onEvent({ kind: 'signed out' })
    } catch {
      const error = t(SIGN_OUT_UNFINISHED_TEXT)
      onEvent({ kind: 'not signed out', error })
      throw new Error(error)
    }
  }

  /** After a restart only the stores know whom to leave. Null when there is no credential left to revoke. */
  private async storedPairingToRevoke(): Promise<Pairing | null> {
    const { pairingStore } = this.services
    await this.storeQueue
    const desktop = this.strandedDesktop ?? pairingStore.readDesktop()
    const identity = await pairingStore.readIdentity()
    if (identity && desktop) return { desktop, identity }
    if (identity) throw new Error('A credential without a computer')
    this.deleteDesktop(desktop)
    return null
  }

  private async revokeAndDelete(pairing: Pairing): Promise<void> {
    const { pairingStore, log } = this.services
    this.unfinishedSignOut = pairing
    const { identity } = pairing
    const revoking = [this.revokeCredential(identity)]
    const isDeleted = await this.enqueue(async () => {
      // One that came while this began, or in another window, goes with it.
      const last = await pairingStore.readIdentity().catch(() => null)
      if (last && last.bearer !== identity.bearer) revoking.push(this.revokeCredential(last))
      try {
        pairingStore.markSignOutStarted(pairing.desktop)
      } catch {
        // Only a restart before the end would miss the mark.
      }
      return pairingStore.deleteIdentity()
    })
    if (!isDeleted) log('[mobile] the session key could not be removed')
    // While the credential may still be good, the record stays: a restart must know what to sign out of.
    const areRevoked = Promise.all(revoking).then(each => each.every(Boolean))
    if (!isDeleted && !(await areRevoked)) throw new Error('The credential may still be good')
    this.deleteDesktop(pairing.desktop)
    await areRevoked
  }

  private deleteDesktop(desktop: Desktop | null): void {
    const { pairingStore, forgetComputer, log } = this.services
    if (desktop) forgetComputer(desktop.fingerprint)
    if (!pairingStore.deleteDesktop(desktop?.fingerprint ?? null)) {
      log('[mobile] local data is cleared at the next start')
    }
  }

  /** An interrupted pairing or sign-out left the record of a computer without its credential. */
  private deleteLeftoverDesktop(desktop: Desktop, isCurrent: () => boolean): Promise<void> {
    return this.enqueue(async () => {
      const identity = await this.services.pairingStore.readIdentity()
      if (!identity && isCurrent()) this.deleteDesktop(desktop)
    }).catch(() => {})
  }

  /** Whether the computer has confirmed it. Never rejects. */
  private async revokeCredential(identity: Identity): Promise<boolean> {
    const { http, clock } = this.services
    const controller = new AbortController()
    const revoked = http
      .platformFetch(`${identity.origin}/api/auth/logout`, {
        method: 'POST',
        headers: { authorization: `Bearer ${identity.bearer}` },
        signal: controller.signal,
      })
      .then(async response => response.ok && asRecord(await response.json()).revoked === true)
    return withTimeout(clock, REVOKE_TIMEOUT_MS, revoked, () => new Error('No answer'))
      .catch(() => false)
      .finally(() => controller.abort())
  }

  private clearPairingsToSignOut(): void {
    this.unfinishedSignOut = null
    this.strandedDesktop = null
  }

  private revokeUnusedGrantsIfIdle(): void {
    if (this.cancelAttempt || this.currentSignOut) return
    // A code that was read again after its pairing was given up has brought the same credential again.
    const revoked = this.unusedGrants
      .splice(0)
      .filter(({ bearer }) => bearer !== this.activePairing?.identity.bearer)
    for (const grant of revoked) void this.revokeCredential(grant)
    this.services.onEvent({ kind: 'settled' })
  }

  private phoneName(): string {
    try {
      return this.services.phoneName()?.trim() || 'Phone'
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
