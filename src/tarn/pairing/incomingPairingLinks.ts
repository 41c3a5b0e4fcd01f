// The one way in for pairing links that come from outside the app. The same link may arrive several times: from
// the system as the app starts, as an event, and through the screen that it opens.
import { hashCacheKey } from '../media/hashCacheKey'
import { type PairingLink, parsePairingLink } from './pairingLink'
import type { PairingStore } from './pairingStore'
import type { Desktop } from './records'

/** "declined": the user did not want this computer, or has given up waiting for it. */
export type PairingOutcome = 'paired' | 'failed' | 'declined'

interface IncomingPairingServices {
  /** `isSameComputer`: with the computer that the phone is paired with already; a failure then changes nothing. */
  pair(text: string, isSameComputer: boolean): Promise<PairingOutcome>
  /** The computer that the phone belongs to now, or null. */
  currentDesktop(): Promise<Desktop | null>
  /** Android hands over the link that once started the app at later starts, too, whatever became of it. */
  readonly repeatsLaunchLink?: boolean
  readonly pairingStore: Pick<PairingStore, 'usedPairingLinkHashes' | 'addUsedPairingLinkHash'>
  /**
   * Any web page can open such a link, and what is typed next goes to the computer that it names: only the user may
   * say yes to it. `from` is the computer that the phone would leave.
   */
  confirmPairing(host: string, currentDesktop: Desktop | null): Promise<boolean>
  /** The origin that the app itself came from. Who opened the app there has said yes. Null for an installed app. */
  readonly appOrigin: string | null
}

export class IncomingPairingLinks {
  private readonly currentAttempts = new Map<string, Promise<PairingOutcome>>()
  /** What became of the links before. A page that still stands there for one asks nothing and tells nothing again. */
  private readonly outcomes: Map<string, 'paired' | 'declined'>
  private readonly services: IncomingPairingServices

  constructor(services: IncomingPairingServices) {
    this.services = services
    this.outcomes = new Map(
      services.repeatsLaunchLink
        ? services.pairingStore.usedPairingLinkHashes().map(link => [link, 'declined'])
        : [],
    )
  }

  /** Throws at once when the text is no pairing link. Who opens a link again wants it after all. */
  redeemIncomingPairing(linkText: string, isOpenedNow: boolean): Promise<PairingOutcome> {
    const link = parsePairingLink(linkText)
    // No code is kept as it stands: that of a link that was declined may still be good.
    const key = hashCacheKey(`${link.origin}\n${link.credential}`)
    const currentAttempt = this.currentAttempts.get(key)
    if (currentAttempt) return currentAttempt
    const earlierOutcome = this.outcomes.get(key)
    if (earlierOutcome && !isOpenedNow) return Promise.resolve(earlierOutcome)
    const attempt = this.confirmAndRedeemLink(linkText.trim(), link, key)
      .catch((): PairingOutcome => 'failed')
      .then(outcome => {
        this.currentAttempts.delete(key)
        this.outcomes.set(key, outcome === 'paired' ? 'paired' : 'declined')
        return outcome
      })
    this.currentAttempts.set(key, attempt)
    return attempt
  }

  private async confirmAndRedeemLink(
    linkText: string,
    { origin }: PairingLink,
    linkHash: string,
  ): Promise<PairingOutcome> {
    const desktop = await this.services.currentDesktop()
    const isSameComputer = desktop?.fingerprint === origin
    if (isSameComputer && this.services.pairingStore.usedPairingLinkHashes().includes(linkHash))
      return 'paired'
    const isTrusted = isSameComputer || (!desktop && origin === this.services.appOrigin)
    const isConfirmed = isTrusted || (await this.services.confirmPairing(new URL(origin).host, desktop))
    const outcome = isConfirmed ? await this.services.pair(linkText, isSameComputer) : 'declined'
    // Who gave up a way back to his own computer may still need it.
    if (outcome === 'paired' || (outcome === 'declined' && !isSameComputer))
      this.services.pairingStore.addUsedPairingLinkHash(linkHash)
    // An older link to the same computer is used up, and changes nothing.
    return isSameComputer && outcome === 'failed' ? 'paired' : outcome
  }
}
