// How much of each account's limits is left, for the places where an account is chosen.
import { t } from '@/i18n'
import type { CheckedLink } from '../link/ask'
import { list } from '../shapes/shapes'
import { clampUsagePercent } from './percent'
import { usageSnapshot } from './shapes'
import { type UsageRow, type UsageSnapshot, usageRows } from './usageRows'

export interface AccountUsage {
  status: { tone: 'ready' | 'low' | 'exhausted' | 'unknown'; label: string; detail: string | null }
  updatedAt: number
  stale: boolean
  meters: UsageMeter[]
}

export interface UsageMeter {
  /** The name of the window. */
  title: string
  usedPercent: number
  /** What is left, as `label` says. */
  percent: number
  label: string
  /** Empty when nothing is known of it. */
  reset: string
}

export type AccountUsages = { accounts: Record<string, AccountUsage> }

const LIMIT_MS = 45_000

/** `harness` asks for the accounts of one agent; only Claude and Codex have several. */
export async function accountUsage(
  computer: Pick<CheckedLink, 'ask'>,
  { harness, refresh, now }: { harness?: string | null; refresh?: boolean; now: number },
): Promise<AccountUsages> {
  const provider = harness === 'claude' ? 'claudeAgent' : harness === 'codex' ? harness : null
  const snapshots = await usageSnapshots(computer, { refresh, provider })
  return {
    accounts: Object.fromEntries(
      snapshots.map(snapshot => {
        const { providerInstanceId, instanceId } = snapshot
        return [providerInstanceId ?? instanceId ?? snapshot.provider, accountUsageOf(snapshot, now)]
      }),
    ),
  }
}

/** The usage of every account, or of those of one provider. */
export async function usageSnapshots(
  computer: Pick<CheckedLink, 'ask'>,
  { refresh, provider }: { refresh?: boolean; provider?: string | null } = {},
): Promise<UsageSnapshot[]> {
  const payload = { ...(refresh && { forceRefresh: true }), ...(provider && { provider }) }
  return computer.ask('server.listProviderUsage', payload, list(usageSnapshot), { timeoutMs: LIMIT_MS })
}

export function accountUsageOf(snapshot: UsageSnapshot, now: number): AccountUsage {
  const rows = usageRows(snapshot, now)
  return {
    status: statusOf(snapshot, rows),
    updatedAt: Date.parse(snapshot.updatedAt ?? '') || now,
    stale: snapshot.stale === true,
    meters: rows.map(({ label, remainingPercent, reset }) => ({
      title: label,
      usedPercent: clampUsagePercent(100 - remainingPercent),
      percent: remainingPercent,
      label: `${remainingPercent}%`,
      reset: reset ?? '',
    })),
  }
}

function statusOf(
  { status, detail = null, planName }: UsageSnapshot,
  rows: UsageRow[],
): AccountUsage['status'] {
  const unknown = (label: string) => ({ tone: 'unknown', label, detail }) as const
  if (status === 'needs-auth') return unknown(t('Sign in on the computer'))
  if (status === 'unsupported') return unknown(t('This sign-in does not report usage.'))
  if (status === 'error') return unknown(t('Usage unavailable'))
  if (rows.length === 0) return unknown(t('No usage data'))
  const percent = Math.min(...rows.map(({ remainingPercent }) => remainingPercent))
  const about = planName ?? detail
  if (percent <= 0) return { tone: 'exhausted', label: t('Usage limit reached'), detail: about }
  return { tone: percent <= 25 ? 'low' : 'ready', label: t('{percent}% left', { percent }), detail: about }
}
