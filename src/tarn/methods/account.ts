// What screens can ask of the computer's account: who is signed in there, how much is used of each agent's limits,
// which agents are installed, and which phones may reach it.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { done, doneIf } from '../link/ask'
import { ifUnsupported } from '../link/failures'
import { id, list, optional, or, record, type Shaped, text } from '../shapes/shapes'
import { ifRead, isUnread, type OrUnread, orUnread } from '../unread'
import { usageSnapshots } from '../usage/accountUsage'
import type { AuthClient } from '../usage/devices'
import { authClient } from '../usage/shapes'
import { resolveTarnUsageState, type TarnUsageState } from '../usage/tarnUsageState'
import type { UsageSnapshot } from '../usage/usageRows'
import { accountOverview, askSignIns } from './accountOverview'
import { providerList, setProviderEnabled } from './providerList'

export interface UsageReport {
  snapshots: UsageSnapshot[]
  tarnState: TarnUsageState
}

interface PairedDevices {
  devices: AuthClient[]
  /**
   * This is the one part that can be unread. If the devices themselves can't be listed,
   * `account.devices` fails as a whole.
   */
  pairingLinks: OrUnread<PairingLinkSummary[]>
}

/** A pairing link that nobody has used yet. */
export type PairingLinkSummary = Shaped<typeof pairingLink>
/**
 * `PairingLinkSummary` is derived from this record, so a field added here must also be copied in
 * `summaryOf` before a screen can see it.
 */
const pairingLink = record({
  id,
  role: or(text, ''),
  subject: or(text, ''),
  createdAt: or(text, ''),
  expiresAt: or(text, ''),
  label: optional(text),
})

interface Refresh {
  refresh?: boolean
}

export const accountModule = {
  methods: {
    'account.overview': (computer: Computer) => accountOverview(computer),

    async 'account.usage'(computer: Computer, { refresh }: Refresh): Promise<UsageReport> {
      // Both requests run at the same time. If the snapshots fail, so does the method, but a
      // sign-in that couldn't be read arrives as an unread value and is handled below.
      const [snapshots, signIns] = await Promise.all([
        usageSnapshots(computer, { refresh }),
        askSignIns(computer),
      ])
      const { accountState, phoneState, enterpriseState } = signIns
      const failed = Object.values(signIns).some(isUnread)
      // `ifRead` turns an unread sign-in into null, which is also the value of an absent one, so
      // `failed` has to carry the difference. If the phone sign-in is unread and the others are
      // null, the resolver gets three nulls and `failed: true`.
      const tarnState = resolveTarnUsageState({
        accountState: ifRead(accountState, null),
        phoneState: ifRead(phoneState, null),
        enterpriseState: ifRead(enterpriseState, null),
        pending: false,
        failed,
      })
      // Whoever is signed in may be so in the way that wasn't told.
      return { snapshots, tarnState: failed && tarnState === 'signed-out' ? 'unavailable' : tarnState }
    },

    'account.providers': (computer: Computer, { refresh }: Refresh) =>
      providerList(computer, refresh === true),
    'account.setProviderEnabled': (computer: Computer, change: { provider: string; enabled: boolean }) =>
      setProviderEnabled(computer, change.provider, change.enabled === true),

    async 'account.devices'(computer: Computer): Promise<PairedDevices> {
      // `ifUnsupported` has to stay inside `orUnread`: it turns the failure of a computer without
      // pairing links into an empty list, while other failures go on to `orUnread` and mark just
      // this part as unread.
      const [devices, pairingLinks] = await Promise.all([
        devicesOf(computer),
        // Older computers have none.
        orUnread(
          pairingLinksOf(computer)
            .catch(ifUnsupported([]))
            .then(links => links.map(summaryOf)),
        ),
      ])
      return { devices, pairingLinks }
    },
    'account.revokeDevice': (computer: Computer, { id: sessionId }: { id: string }) =>
      computer.set('server.revokeAuthClient', { sessionId }, done, async () =>
        doneIf(!(await devicesOf(computer)).some(device => device.sessionId === sessionId)),
      ),
    'account.revokeOtherDevices': (computer: Computer) =>
      computer.set('server.revokeOtherAuthClients', {}, done, async () =>
        doneIf((await devicesOf(computer)).every(({ current }) => current)),
      ),
    'account.revokePairingLink': (computer: Computer, { id }: { id: string }) =>
      computer.set('server.revokeAuthPairingLink', { id }, done, async () =>
        doneIf(!(await pairingLinksOf(computer)).some(link => link.id === id)),
      ),
  },
} satisfies FeatureModule

/**
 * Read anew by the last callback of both device revocations, so it must not be cached: the
 * callbacks look for a session that is gone, or for a list with no device but the current one.
 */
const devicesOf = (computer: Computer) => computer.ask('server.listAuthClients', {}, list(authClient))
/**
 * The fallback to an empty list belongs in `account.devices`, not here.
 * `account.revokePairingLink` also uses this, and would take an empty fallback as proof that the
 * link is gone.
 */
const pairingLinksOf = (computer: Computer) =>
  computer.ask('server.listAuthPairingLinks', {}, list(pairingLink))

/** Only these fields: a link may carry its credential. */
function summaryOf({ id, role, subject, createdAt, expiresAt, label }: PairingLinkSummary) {
  // An empty label is left out like a missing one, because spreading '' or undefined adds no key.
  return { id, role, subject, createdAt, expiresAt, ...(label && { label }) }
}
