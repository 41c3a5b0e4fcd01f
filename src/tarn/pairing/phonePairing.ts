// The phone's one pairing: how it begins, gives way to another computer, and ends. Each step waits for the secure
// store or the network, and the next one may begin meanwhile: so every step notes which pairing it works for and
// drops its outcome when that is no longer the one.
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { SIGN_OUT_UNFINISHED } from '@/i18n/failures/signs'
import type { Clock } from '../clock'
import { inTime } from '../clock'
import { TarnRpcError } from '../link/failures'
import type { PlatformHttp } from '../platformFetch'
import { recordOf } from '../tools/payload'
import { IncomingPairings, type PairingOutcome } from './incomingPairings'
import { parsePairingLink } from './pairingLink'
import { bindPairingScope, pairingScope } from './pairingScope'
import { type BootSnapshot, belongsTo, newDesktop, type PairingStore } from './pairingStore'
import type { Desktop, Identity, Pairing, Selection } from './records'
import { isUsedUp, knock, type PairingGrant, redeemPairingLink } from './redeem'

const NOT_RESTORED = 'Could not restore the connection to Tarn. Sign in again.'

const REVOKE_LIMIT_MS = 8000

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

export interface PairingNeeds {
  clock: Clock
  http: PlatformHttp
  stored: PairingStore
  /** As the phone's owner named it. */
  phoneName(): string | null
  newId(): string
  /** Resolves once the user looks at the app. */
  inFront(): Promise<void>
  /** Asks the user before a link from outside pairs the phone, or moves it away from another computer. */
  confirmPairing(host: string, from: Desktop | null): Promise<boolean>
  /** The origin that the app was loaded from; null for an installed one. */
  readonly appOrigin: string | null
  /** Whether the link that started the app may be that of an earlier start. */
  readonly linksComeAgain?: boolean
  tell(event: PairingEvent): void
  /** Ends the link to a computer and everything that lives on it. */
  releaseAdapter(pairing: Pairing): void
  /** Forgets what other rooms keep of a computer: its conversations and its list of apps. */
  forgetComputer(fingerprint: string): void
  /** The first look at the new computer's workspace; never rejects. */
  refresh(): Promise<void>
  log(line: string): void
}

export class PhonePairing {
  private live: Pairing | null = null
  /** Raised whenever the pairing changes hands. */
  private generation = 0
  /** Tail of the work on the secure store, which must not overtake itself. */
  private storing: Promise<unknown> = Promise.resolve()
  private beginRestoring: (restored: Promise<void>) => void = () => {}
  /** Pending from the first moment on: a link that comes before `restore` must not find an unpaired phone. */
  private restoring = new Promise<void>(resolve => {
    this.beginRestoring = resolve
  })
  /** Gives up the pairing under way. Null once the phone belongs to the new computer. */
  private attempt: (() => void) | null = null
  /** Credentials of pairings that came to nothing. */
  private unwanted: PairingGrant[] = []
  private signingOut: Promise<void> | null = null
  /** What a sign-out that did not finish still has to revoke. */
  private unfinished: Pairing | null = null
  /** A stored computer that may need a sign-out before it is forgotten. */
  private stranded: Desktop | null = null
  private readonly incoming: IncomingPairings
  private readonly needs: PairingNeeds

  constructor(needs: PairingNeeds) {
    this.needs = needs
    this.incoming = new IncomingPairings({
      ...needs,
      pair: (text, again) => this.join(text, !again),
      paired: async () => (await this.known())?.desktop ?? this.stranded,
    })
  }

  /** What every call to the computer goes through; null while unpaired. */
  get current(): Pairing | null {
    return this.live
  }

  /** The same, once it is known whether there is one. */
  async known(): Promise<Pairing | null> {
    await this.restoring
    return this.live
  }

  /** Brings the stored pairing back to life once its credential has been read. */
  restore({ desktop, fence, isOpen }: BootSnapshot): Promise<void> {
    bindPairingScope(desktop && !fence ? pairingScope(desktop) : null)
    this.stranded = desktop
    const restored = (desktop && !fence) || isOpen ? this.readCredential(desktop) : Promise.resolve()
    this.beginRestoring(restored)
    this.restoring = restored
    return restored
  }

  /** True when the phone now belongs to the computer that showed this code. Never rejects. */
  async pair(text: string): Promise<boolean> {
    return (await this.join(text, true)) === 'paired'
  }

  /** The way in for links that other apps and web pages open. Throws when the text is no pairing link. */
  redeemIncomingPairing(text: string, isOpenedNow = false): Promise<PairingOutcome> {
    return this.incoming.redeemIncomingPairing(text, isOpenedNow)
  }

  /** Whoever gives up stays where he is: an answer that comes later changes nothing. */
  giveUp(): void {
    if (!this.attempt) return
    this.attempt()
    this.attempt = null
    this.settle()
  }

  /**
   * Leaves the computer: the phone lets go at once, then the computer is asked to revoke the credential while the
   * phone deletes it. Rejects when neither is certain; the next call tries the same pairing again.
   */
  signOut(): Promise<void> {
    if (this.signingOut) return this.signingOut
    const target = this.detach() ?? this.unfinished
    this.needs.tell({ kind: 'signing out' })
    this.signingOut = this.finishSignOut(target).finally(() => {
      this.signingOut = null
      this.settle()
    })
    return this.signingOut
  }

  /** Keeps a change of the record, unless the phone has moved to another computer. */
  saveDesktop(pairing: Pairing): void {
    if (this.live !== pairing || this.isReplaced(pairing)) return
    this.needs.stored.writeDesktop(pairing.desktop)
  }

  /** Another window of the browser has paired since. */
  isReplaced({ desktop }: Pairing): boolean {
    const stored = this.needs.stored.readDesktop()
    return stored !== null && pairingScope(stored) !== pairingScope(desktop)
  }

  dispose(): void {
    this.detach()
  }

  private async readCredential(desktop: Desktop | null): Promise<void> {
    const { stored, tell, inFront } = this.needs
    const { generation } = this
    const unchanged = () => this.generation === generation
    try {
      // Phones also start apps while they are locked, and then keep their secrets to themselves.
      const identity = await stored.readIdentity().catch(async () => {
        await inFront()
        return stored.readIdentity()
      })
      if (!unchanged()) return
      if (identity && desktop && belongsTo(identity, desktop)) {
        this.stranded = null
        this.live = { desktop, identity }
        tell({ kind: 'restored', pairing: this.live })
        return
      }
      const newer = identity && stored.desktopOf(identity)
      if (newer) {
        this.stranded = null
        this.live = { desktop: newer, identity }
        stored.writeDesktop(newer)
        bindPairingScope(pairingScope(newer))
        tell({ kind: 'paired', pairing: this.live, selection: stored.readSelection(newer.fingerprint) })
        return
      }
      bindPairingScope(null)
      if (identity && desktop) {
        tell({ kind: 'not restored', error: t(SIGN_OUT_UNFINISHED), needsSignOut: true })
      } else {
        this.stranded = null
        tell({ kind: 'not restored', needsSignOut: false })
        if (desktop) await this.clearLeftover(desktop, unchanged)
      }
    } catch {
      if (!unchanged()) return
      if (desktop) tell({ kind: 'not restored', error: NOT_RESTORED, needsSignOut: true })
      else tell({ kind: 'not restored', needsSignOut: false })
    }
  }

  private join(text: string, tellsFailure: boolean): Promise<PairingOutcome> {
    if (this.attempt || this.signingOut) return Promise.resolve('failed')
    return new Promise(resolve => {
      const giveUp = () => resolve('declined')
      this.attempt = giveUp
      this.needs.tell({ kind: 'pairing' })
      this.redeem(text, tellsFailure, () => this.attempt === giveUp).then(resolve)
    })
  }

  private async redeem(
    text: string,
    tellsFailure: boolean,
    isWanted: () => boolean,
  ): Promise<PairingOutcome> {
    const { needs } = this
    let grant: PairingGrant | null = null
    try {
      await this.restoring
      if (!isWanted()) return 'declined'
      const link = parsePairingLink(text)
      await knock(needs, link)
      if (!isWanted()) return 'declined'
      grant = await redeemPairingLink(needs, link, this.phoneName())
      const pairing = await this.adopt(grant, isWanted)
      await needs.refresh()
      return this.live === pairing ? 'paired' : 'failed'
    } catch (failure) {
      if (grant) this.unwanted.push(grant)
      if (!isWanted()) return 'declined'
      // Any other failure may quote the computer's reply, and with it the token.
      const known = failure instanceof TarnRpcError ? `: ${failure.message}` : ''
      needs.log(`[mobile] pairing failed${known}`)
      if (tellsFailure) needs.tell({ kind: 'not paired', error: plainFailure(failure) })
      // The link has done its work, and would come back at every start.
      else if (isUsedUp(failure)) return 'paired'
      return 'failed'
    } finally {
      if (isWanted()) this.attempt = null
      this.settle()
    }
  }

  private async adopt(
    { origin, bearer, expiresAt }: PairingGrant,
    isWanted: () => boolean,
  ): Promise<Pairing> {
    const { stored, newId, tell, releaseAdapter } = this.needs
    const deviceId = newId()
    const pairing: Pairing = {
      desktop: newDesktop(origin, deviceId),
      identity: { origin, bearer, expiresAt, deviceId, fingerprint: origin },
    }
    const hold = (replaced: Identity | null) => {
      if (this.live) releaseAdapter(this.live)
      // Not always that of this window: another one may have paired since.
      const former = replaced ?? this.live?.identity
      // A code that is read twice in a row brings the same credential again: it must not be revoked.
      if (former && former.bearer !== bearer) void this.revoke(former)
      this.generation++
      this.live = pairing
      this.attempt = null
      this.nothingToSignOut()
      bindPairingScope(pairingScope(pairing.desktop))
      tell({ kind: 'paired', pairing, selection: stored.readSelection(origin) })
    }
    await this.inOrder(() => stored.writePairing(pairing, isWanted, hold))
    return pairing
  }

  private detach(): Pairing | null {
    const pairing = this.live
    this.giveUp()
    this.generation++
    this.live = null
    bindPairingScope(null)
    if (pairing) this.needs.releaseAdapter(pairing)
    return pairing
  }

  private async finishSignOut(target: Pairing | null): Promise<void> {
    const { tell } = this.needs
    try {
      const pairing = target ?? (await this.strandedPairing())
      if (pairing) await this.revokeAndForget(pairing)
      this.nothingToSignOut()
      tell({ kind: 'signed out' })
    } catch {
      const error = t(SIGN_OUT_UNFINISHED)
      tell({ kind: 'not signed out', error })
      throw new Error(error)
    }
  }

  /** After a restart only the stores know whom to leave. Null when there is no credential left to revoke. */
  private async strandedPairing(): Promise<Pairing | null> {
    const { stored } = this.needs
    await this.storing
    const desktop = this.stranded ?? stored.readDesktop()
    const identity = await stored.readIdentity()
    if (identity && desktop) return { desktop, identity }
    if (identity) throw new Error('A credential without a computer')
    this.forgetDesktop(desktop)
    return null
  }

  private async revokeAndForget(pairing: Pairing): Promise<void> {
    const { stored, log } = this.needs
    this.unfinished = pairing
    const { identity } = pairing
    const revoking = [this.revoke(identity)]
    const isDeleted = await this.inOrder(async () => {
      // One that came while this began, or in another window, goes with it.
      const last = await stored.readIdentity().catch(() => null)
      if (last && last.bearer !== identity.bearer) revoking.push(this.revoke(last))
      try {
        stored.markSignOut(pairing.desktop)
      } catch {
        // Only a restart before the end would miss the mark.
      }
      return stored.forgetIdentity()
    })
    if (!isDeleted) log('[mobile] the session key could not be removed')
    // While the credential may still be good, the record stays: a restart must know what to sign out of.
    const areRevoked = Promise.all(revoking).then(each => each.every(Boolean))
    if (!isDeleted && !(await areRevoked)) throw new Error('The credential may still be good')
    this.forgetDesktop(pairing.desktop)
    await areRevoked
  }

  private forgetDesktop(desktop: Desktop | null): void {
    const { stored, forgetComputer, log } = this.needs
    if (desktop) forgetComputer(desktop.fingerprint)
    if (!stored.forgetDesktop(desktop?.fingerprint ?? null)) {
      log('[mobile] local data is cleared at the next start')
    }
  }

  /** An interrupted pairing or sign-out left the record of a computer without its credential. */
  private clearLeftover(desktop: Desktop, unchanged: () => boolean): Promise<void> {
    return this.inOrder(async () => {
      const identity = await this.needs.stored.readIdentity()
      if (!identity && unchanged()) this.forgetDesktop(desktop)
    }).catch(() => {})
  }

  /** Whether the computer has confirmed it. Never rejects. */
  private async revoke(identity: Identity): Promise<boolean> {
    const { http, clock } = this.needs
    const controller = new AbortController()
    const asked = http
      .platformFetch(`${identity.origin}/api/auth/logout`, {
        method: 'POST',
        headers: { authorization: `Bearer ${identity.bearer}` },
        signal: controller.signal,
      })
      .then(async response => response.ok && recordOf(await response.json()).revoked === true)
    return inTime(clock, REVOKE_LIMIT_MS, asked, () => new Error('No answer'))
      .catch(() => false)
      .finally(() => controller.abort())
  }

  private nothingToSignOut(): void {
    this.unfinished = null
    this.stranded = null
  }

  private settle(): void {
    if (this.attempt || this.signingOut) return
    // A code that was read again after its pairing was given up has brought the same credential again.
    const revoked = this.unwanted.splice(0).filter(({ bearer }) => bearer !== this.live?.identity.bearer)
    for (const grant of revoked) void this.revoke(grant)
    this.needs.tell({ kind: 'settled' })
  }

  private phoneName(): string {
    try {
      return this.needs.phoneName()?.trim() || 'Phone'
    } catch {
      return 'Phone'
    }
  }

  private inOrder<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.storing.then(work)
    this.storing = done.catch(() => {})
    return done
  }
}
