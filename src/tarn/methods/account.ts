// What screens can ask of the computer's account: who is signed in there, how much is used of each agent's limits,
// which agents are installed, and which phones may reach it.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { LINK_TEXTS, TarnRpcError } from '../link/failures'
import { isRecord } from '../tools/payload'
import { usageSnapshots } from '../usage/accountUsage'
import type { AuthClient } from '../usage/devices'
import { resolveTarnUsageState, type TarnUsageState } from '../usage/tarnUsageState'
import type { UsageSnapshot } from '../usage/usageRows'
import { accountOverview, askSignIns } from './accountOverview'
import { providerList, setProviderEnabled } from './providerList'

export interface UsageReport {
  snapshots: UsageSnapshot[]
  tarnState: TarnUsageState
}

export interface PairedDevices {
  devices: AuthClient[]
  pairingLinks: PairingLinkSummary[]
}

/** A pairing link that nobody has used yet. */
export interface PairingLinkSummary {
  id: string
  role: string
  subject: string
  createdAt: string
  expiresAt: string
  label?: string
}

interface Refresh {
  refresh?: boolean
}

export const accountModule = {
  methods: {
    'account.overview': (computer: Computer) => accountOverview(computer),

    async 'account.usage'(computer: Computer, { refresh }: Refresh): Promise<UsageReport> {
      const [snapshots, signIns] = await Promise.all([
        usageSnapshots(computer.link, { refresh }),
        askSignIns(computer.link),
      ])
      const failed = Object.values(signIns).every(state => state === null)
      return { snapshots, tarnState: resolveTarnUsageState({ ...signIns, pending: false, failed }) }
    },

    'account.providers': (computer: Computer, { refresh }: Refresh) =>
      providerList(computer, refresh === true),
    'account.setProviderEnabled': (computer: Computer, change: { provider: string; enabled: boolean }) =>
      setProviderEnabled(computer, change.provider, change.enabled === true),

    async 'account.devices'({ link }: Computer): Promise<PairedDevices> {
      const [devices, pairingLinks] = await Promise.all([
        link.request('server.listAuthClients', {}),
        link.request('server.listAuthPairingLinks', {}).catch(() => []),
      ])
      if (!Array.isArray(devices)) throw new TarnRpcError(LINK_TEXTS.refused)
      return {
        devices: devices.filter(isAuthClient),
        pairingLinks: Array.isArray(pairingLinks) ? pairingLinks.filter(isPairingLink).map(summaryOf) : [],
      }
    },
    'account.revokeDevice': ({ link }: Computer, { id }: { id: string }) =>
      done(link.request('server.revokeAuthClient', { sessionId: String(id) })),
    'account.revokeOtherDevices': ({ link }: Computer) =>
      done(link.request('server.revokeOtherAuthClients', {})),
    'account.revokePairingLink': ({ link }: Computer, { id }: { id: string }) =>
      done(link.request('server.revokeAuthPairingLink', { id: String(id) })),
  },
} satisfies FeatureModule

async function done(request: Promise<unknown>): Promise<Record<never, never>> {
  await request
  return {}
}

function isAuthClient(value: unknown): value is AuthClient {
  return isRecord(value) && typeof value.sessionId === 'string' && isRecord(value.client)
}

function isPairingLink(value: unknown): value is PairingLinkSummary {
  return isRecord(value) && typeof value.id === 'string'
}

/** Only these fields: a link may carry its credential. */
function summaryOf({ id, role, subject, createdAt, expiresAt, label }: PairingLinkSummary) {
  return { id, role, subject, createdAt, expiresAt, ...(label && { label }) }
}
