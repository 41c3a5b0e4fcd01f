// Processes all pairing links from outside the app. The same link may arrive several times: from the system when the
// app starts, as an event, and from the page that it opens.
import { hashCacheKey } from '../media/hashCacheKey'
import type { Desktop } from './pairedComputerRecords'
import { type PairingLink, parsePairingLink } from './pairingLink'
import type { PairingStore } from './pairingStore'

/** "declined": the user didn't want to pair with this computer, or has cancelled. */
export type PairingOutcome = 'paired' | 'failed' | 'declined'

interface IncomingPairingServices {
  /**
   * `isStillPaired` returns whether the phone is already paired with this computer. It then stays paired even if this
   * attempt fails.
   */
  pair(text: string, isStillPaired: () => boolean): Promise<PairingOutcome>
  /** The computer that the phone is paired with, or whose stored pairing couldn't be restored. Null if none. */
  currentDesktop(): Promise<Desktop | null>
  /** Whether the phone has a pairing and, as far as it knows, the computer still accepts it. */
  isPaired(): boolean
  /**
   * True on Android, where the system may pass a link to the app again at later starts, even if it has been processed.
   */
  readonly repeatsLaunchLink?: boolean
  readonly pairingStore: Pick<PairingStore, 'usedPairingLinkHashes' | 'addUsedPairingLinkHash'>
  /**
   * Asks the user whether to pair with this computer, because any web page can open a pairing link. Everything that the
   * user writes afterwards goes to that computer.
   */
  confirmPairing(host: string, currentDesktop: Desktop | null): Promise<boolean>
  /**
   * The origin that the app was loaded from; null for an installed app. A user who opens the app from a computer has
   * already agreed to pair with it.
   */
  readonly appOrigin: string | null
}

export class IncomingPairingLinks {
  private readonly currentAttempts = new Map<string, Promise<PairingOutcome>>()
  /**
   * Outcomes of links that were already processed. If the same link arrives again, its outcome is reused, and the user
   * isn't asked again. A failed attempt counts as declined.
   */
  private readonly outcomes: Map<string, 'paired' | 'declined'>
  private readonly services: IncomingPairingServices

  constructor(services: IncomingPairingServices) {
    this.services = services
    this.outcomes = new Map(
      services.repeatsLaunchLink
        ? services.pairingStore.usedPairingLinkHashes().map(linkHash => [linkHash, 'declined'])
        : [],
    )
  }

  /**
   * Throws at once if the text isn't a pairing link. `isLinkOpenedNow` means that the user has just opened the link, so
   * it is processed again even if its outcome is known.
   */
  redeemIncomingPairing(linkText: string, isLinkOpenedNow: boolean): Promise<PairingOutcome> {
    const link = parsePairingLink(linkText)
    // Stored links are hashed, because the code of a declined link may still be valid.
    const linkHash = hashCacheKey(`${link.origin}\n${link.credential}`)
    const currentAttempt = this.currentAttempts.get(linkHash)
    if (currentAttempt) return currentAttempt
    const earlierOutcome = this.outcomes.get(linkHash)
    if (earlierOutcome && !isLinkOpenedNow) return Promise.resolve(earlierOutcome)
    const attempt = this.confirmAndRedeemLink(linkText.trim(), link, linkHash)
      .catch((): PairingOutcome => 'failed')
      .then(outcome => {
        this.currentAttempts.delete(linkHash)
        this.outcomes.set(linkHash, outcome === 'paired' ? 'paired' : 'declined')
        return outcome
      })
    this.currentAttempts.set(linkHash, attempt)
    return attempt
  }

  private async confirmAndRedeemLink(
    linkText: string,
    { origin }: PairingLink,
    linkHash: string,
  ): Promise<PairingOutcome> {
    const desktop = await this.services.currentDesktop()
    const isSameComputer = desktop?.fingerprint === origin
    // After a start, the phone learns only during the attempt that it was removed.
    const isStillPaired = () => isSameComputer && this.services.isPaired()
    if (isStillPaired() && this.services.pairingStore.usedPairingLinkHashes().includes(linkHash))
      return 'paired'
    const isTrusted = isSameComputer || (!desktop && origin === this.services.appOrigin)
    const isConfirmed = isTrusted || (await this.services.confirmPairing(new URL(origin).host, desktop))
    const outcome = isConfirmed ? await this.services.pair(linkText, isStillPaired) : 'declined'
    // If the phone is already paired with this computer and the user cancels, the link may still be needed. So don't
    // mark it as used.
    if (outcome === 'paired' || (outcome === 'declined' && !isSameComputer))
      this.services.pairingStore.addUsedPairingLinkHash(linkHash)
    // An older link to the same computer can't be used again, but the phone is still paired.
    return isStillPaired() && outcome === 'failed' ? 'paired' : outcome
  }
}
