// Methods for the computer's account: who is signed in, how much of each agent's limits is used, which agents are
// installed, and which phones have access.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { returnFallbackIfRequestUnsupported } from '../link/requestErrors'
import { done, doneIf } from '../link/validatedRequests'
import { id, list, optional, or, record, type ShapeValue, text } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, type OrUnavailable, valueOr } from '../unavailableResponseParts'
import { fetchUsageSnapshots } from '../usage/accountUsage'
import type { UsageSnapshot } from '../usage/accountUsageRows'
import type { AuthClient } from '../usage/authorizedDevices'
import { resolveTarnUsageState, type TarnUsageState } from '../usage/tarnAccountStatus'
import { authorizedDeviceShape } from '../usage/usageShapes'
import { queryAccountOverview, queryAccountSignInStates } from './accountOverview'
import { fetchProviderList, setProviderEnabled } from './providerList'

export interface UsageReport {
  snapshots: UsageSnapshot[]
  /**
   * Is 'unavailable' rather than 'signed-out' when a sign-in query has failed, so a screen can
   * rely on 'signed-out' to mean that all three were answered.
   */
  tarnState: TarnUsageState
}

interface PairedDevices {
  devices: AuthClient[]
  pairingLinks: OrUnavailable<PairingLinkSummary[]>
}

/** A pairing link that nobody has used yet. */
export type PairingLinkSummary = ShapeValue<typeof pairingLink>
/**
 * The type of the summary comes from this record. An optional field that is added here but not in
 * `withoutCredential` is dropped without a type error.
 */
const pairingLink = record({
  id,
  role: or(text, ''),
  subject: or(text, ''),
  createdAt: or(text, ''),
  expiresAt: or(text, ''),
  label: optional(text),
})

/**
 * `account.providers` refreshes only if this is exactly true. `account.usage` passes the value on
 * as it is, including undefined.
 */
interface RefreshParams {
  refresh?: boolean
}

/**
 * The keys are the names that requests use. `satisfies` checks the object against `FeatureModule`
 * but keeps the precise type of each method. In `account.setProviderEnabled`, any value of
 * `enabled` other than true turns the agent off.
 */
export const accountModule = {
  methods: {
    'account.overview': (computer: ComputerClient) => queryAccountOverview(computer),

    async 'account.usage'(computer: ComputerClient, { refresh }: RefreshParams): Promise<UsageReport> {
      const [snapshots, signIns] = await Promise.all([
        fetchUsageSnapshots(computer, { refresh }),
        queryAccountSignInStates(computer),
      ])
      const { accountState, phoneState, enterpriseState } = signIns
      // One failed query out of three is enough. If the cloud query fails and the other two return
      // null, the resolver sees three nulls, and a result of 'signed-out' is changed to
      // 'unavailable' below. Any other result is returned unchanged, even if a query failed.
      const failed = Object.values(signIns).some(isUnavailable)
      const tarnState = resolveTarnUsageState({
        accountState: valueOr(accountState, null),
        phoneState: valueOr(phoneState, null),
        enterpriseState: valueOr(enterpriseState, null),
        pending: false,
        failed,
      })
      // If a query has failed, don't report "signed-out", because the user may still be signed in.
      return { snapshots, tarnState: failed && tarnState === 'signed-out' ? 'unavailable' : tarnState }
    },

    'account.providers': (computer: ComputerClient, { refresh }: RefreshParams) =>
      fetchProviderList(computer, refresh === true),
    'account.setProviderEnabled': (
      computer: ComputerClient,
      change: { provider: string; enabled: boolean },
    ) => setProviderEnabled(computer, change.provider, change.enabled === true),

    async 'account.devices'(computer: ComputerClient): Promise<PairedDevices> {
      // Only the pairing links may fail on their own; a failed device query rejects the whole
      // method. The inner `catch` must run first, so that a computer that doesn't support the
      // request gives an empty list and not an unavailable one.
      const [devices, pairingLinks] = await Promise.all([
        devicesOf(computer),
        // Older computers don't list pairing links.
        catchAsUnavailable(
          pairingLinksOf(computer)
            .catch(returnFallbackIfRequestUnsupported([]))
            .then(links => links.map(withoutCredential)),
        ),
      ])
      return { devices, pairingLinks }
    },
    'account.revokeDevice': (computer: ComputerClient, { id: sessionId }: { id: string }) =>
      computer.sendOnce('server.revokeAuthClient', { sessionId }, done, async () =>
        doneIf(!(await devicesOf(computer)).some(device => device.sessionId === sessionId)),
      ),
    'account.revokeOtherDevices': (computer: ComputerClient) =>
      computer.sendOnce('server.revokeOtherAuthClients', {}, done, async () =>
        doneIf((await devicesOf(computer)).every(({ current }) => current)),
      ),
    'account.revokePairingLink': (computer: ComputerClient, { id }: { id: string }) =>
      computer.sendOnce('server.revokeAuthPairingLink', { id }, done, async () =>
        doneIf(!(await pairingLinksOf(computer)).some(link => link.id === id)),
      ),
  },
} satisfies FeatureModule

/**
 * The revoke methods query this again to find out whether a change took effect. For
 * `account.revokeOtherDevices`, an empty list also counts as done, because `every` is true for it.
 */
const devicesOf = (computer: ComputerClient) =>
  computer.query('server.listAuthClients', {}, list(authorizedDeviceShape))
/**
 * Has no fallback for computers that don't support the request, because
 * `account.revokePairingLink` checks this list for the revoked link. An empty fallback would look
 * like success.
 */
const pairingLinksOf = (computer: ComputerClient) =>
  computer.query('server.listAuthPairingLinks', {}, list(pairingLink))

/** Copies only these fields, because the computer's response may also contain the link's credential. */
function withoutCredential({ id, role, subject, createdAt, expiresAt, label }: PairingLinkSummary) {
  // With the label '' or undefined, the spread adds nothing, so the result has no `label` key at
  // all.
  return { id, role, subject, createdAt, expiresAt, ...(label && { label }) }
}
