// The one way in for pairing links that come from outside the app. The same link may arrive several times: from
// the system as the app starts, as an event, and through the screen that it opens.
import { type PairingLink, parsePairingLink } from './pairingLink'
import type { Desktop } from './records'

/** "declined": the user did not want this computer. */
export type PairingOutcome = 'paired' | 'failed' | 'declined'

interface IncomingPairingNeeds {
  /** `again`: with the computer that the phone is paired with already; a failure then changes nothing. */
  pair(text: string, again: boolean): Promise<boolean>
  /** The computer that the phone belongs to now, or null. */
  paired(): Promise<Desktop | null>
  /** A link that once opened the app comes again at later starts, wherever the phone has moved since. */
  usedLinks(): readonly string[]
  rememberLink(link: string): void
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
  private readonly redeemed: Set<string>
  private readonly needs: IncomingPairingNeeds

  constructor(needs: IncomingPairingNeeds) {
    this.needs = needs
    this.redeemed = new Set(needs.usedLinks())
  }

  /** Throws at once when the text is no pairing link. */
  redeemIncomingPairing(text: string): Promise<PairingOutcome> {
    const link = parsePairingLink(text)
    const key = `${link.origin}\n${link.credential}`
    if (this.redeemed.has(key)) return Promise.resolve('paired')
    const known = this.underWay.get(key)
    if (known) return known
    const attempt = this.redeem(text.trim(), link, key)
      .catch((): PairingOutcome => 'failed')
      .then(outcome => {
        this.underWay.delete(key)
        if (outcome === 'paired') this.redeemed.add(key)
        return outcome
      })
    this.underWay.set(key, attempt)
    return attempt
  }

  /** The phone left the computer that the remembered links led to. */
  forget(): void {
    this.redeemed.clear()
  }

  private async redeem(text: string, { origin }: PairingLink, key: string): Promise<PairingOutcome> {
    const paired = await this.needs.paired()
    const again = paired?.fingerprint === origin
    const isWanted = again || (!paired && origin === this.needs.appOrigin)
    if (!isWanted && !(await this.needs.confirmPairing(new URL(origin).host, paired))) return 'declined'
    if (await this.needs.pair(text, again)) this.needs.rememberLink(key)
    // An older link to the same computer is used up, and changes nothing.
    else if (!again) return 'failed'
    return 'paired'
  }
}
