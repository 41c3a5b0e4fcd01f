// The one way in for pairing links that come from outside the app. The same link may arrive several times: from
// the system as the app starts, as an event, and through the screen that it opens.
import { hashCacheKey } from '../media/hashCacheKey'
import { type PairingLink, parsePairingLink } from './pairingLink'
import type { PairingStore } from './pairingStore'
import type { Desktop } from './records'

/** "declined": the user did not want this computer, or has given up waiting for it. */
export type PairingOutcome = 'paired' | 'failed' | 'declined'

interface IncomingPairingNeeds {
  /** `again`: with the computer that the phone is paired with already; a failure then changes nothing. */
  pair(text: string, again: boolean): Promise<PairingOutcome>
  /** The computer that the phone belongs to now, or null. */
  paired(): Promise<Desktop | null>
  /** Android hands over the link that once started the app at later starts, too, whatever became of it. */
  readonly linksComeAgain?: boolean
  readonly stored: Pick<PairingStore, 'usedLinks' | 'rememberLink'>
  /**
   * Any web page can open such a link, and what is typed next goes to the computer that it names: only the user may
   * say yes to it. `from` is the computer that the phone would leave.
   */
  confirmPairing(host: string, from: Desktop | null): Promise<boolean>
  /** The origin that the app itself came from. Who opened the app there has said yes. Null for an installed app. */
  readonly appOrigin: string | null
}

export class IncomingPairings {
  private readonly underWay = new Map<string, Promise<PairingOutcome>>()
  /** What became of the links before. A page that still stands there for one asks nothing and tells nothing again. */
  private readonly ended: Map<string, 'paired' | 'declined'>
  private readonly needs: IncomingPairingNeeds

  constructor(needs: IncomingPairingNeeds) {
    this.needs = needs
    this.ended = new Map(needs.linksComeAgain ? needs.stored.usedLinks().map(link => [link, 'declined']) : [])
  }

  /** Throws at once when the text is no pairing link. Who opens a link again wants it after all. */
  redeemIncomingPairing(text: string, isOpenedNow: boolean): Promise<PairingOutcome> {
    const link = parsePairingLink(text)
    // No code is kept as it stands: that of a link that was declined may still be good.
    const key = hashCacheKey(`${link.origin}\n${link.credential}`)
    const known = this.underWay.get(key)
    if (known) return known
    const end = this.ended.get(key)
    if (end && !isOpenedNow) return Promise.resolve(end)
    const attempt = this.redeem(text.trim(), link, key)
      .catch((): PairingOutcome => 'failed')
      .then(outcome => {
        this.underWay.delete(key)
        this.ended.set(key, outcome === 'paired' ? 'paired' : 'declined')
        return outcome
      })
    this.underWay.set(key, attempt)
    return attempt
  }

  private async redeem(text: string, { origin }: PairingLink, key: string): Promise<PairingOutcome> {
    const paired = await this.needs.paired()
    const again = paired?.fingerprint === origin
    if (again && this.needs.stored.usedLinks().includes(key)) return 'paired'
    const isWanted = again || (!paired && origin === this.needs.appOrigin)
    const isAgreed = isWanted || (await this.needs.confirmPairing(new URL(origin).host, paired))
    const outcome = isAgreed ? await this.needs.pair(text, again) : 'declined'
    // Who gave up a way back to his own computer may still need it.
    if (outcome === 'paired' || (outcome === 'declined' && !again)) this.needs.stored.rememberLink(key)
    // An older link to the same computer is used up, and changes nothing.
    return again && outcome === 'failed' ? 'paired' : outcome
  }
}
