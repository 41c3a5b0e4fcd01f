// Reads from the computer how much of each account's limits is left. `AccountUsage` is for lists in which the user
// selects an account. The usage screens build cards from the same data, in `accountUsageRows.ts`.
import { t } from '@/i18n'
import type { ValidatingRpcLink } from '../link/validatedRequests'
import { list } from '../shapes/shapes'
import { accountId, type UsageRow, type UsageSnapshot, usageRows } from './accountUsageRows'
import { clampUsagePercent } from './usagePercent'
import { accountUsageSnapshotShape } from './usageShapes'

export interface AccountUsage {
  status: { tone: 'ready' | 'low' | 'exhausted' | 'unknown'; label: string; detail: string | null }
  updatedAt: number
  stale: boolean
  meters: AccountUsageMeter[]
}

export interface AccountUsageMeter {
  /** Name of the usage window, such as "Weekly". */
  title: string
  usedPercent: number
  /** Percentage that is left, as in `label`. */
  percent: number
  label: string
  /** Empty if the reset time is unknown. */
  reset: string
}

export type AccountUsageResponse = { accounts: Record<string, AccountUsage> }

const USAGE_TIMEOUT_MS = 45_000

/**
 * Returns the usage by account ID. `harness` limits the result to the accounts of Claude or Codex, which can have
 * several. For other agents, the usage of all accounts is returned.
 */
export async function accountUsage(
  computer: Pick<ValidatingRpcLink, 'query'>,
  { harness, refresh, now }: { harness?: string | null; refresh?: boolean; now: number },
): Promise<AccountUsageResponse> {
  const provider = harness === 'claude' ? 'claudeAgent' : harness === 'codex' ? harness : null
  const snapshots = await fetchUsageSnapshots(computer, { refresh, provider })
  return {
    accounts: Object.fromEntries(
      snapshots.map(snapshot => [accountId(snapshot), toAccountUsage(snapshot, now)]),
    ),
  }
}

/** Reads the usage of all accounts, or only of those that belong to `provider`. */
export async function fetchUsageSnapshots(
  computer: Pick<ValidatingRpcLink, 'query'>,
  { refresh, provider }: { refresh?: boolean; provider?: string | null } = {},
): Promise<UsageSnapshot[]> {
  const payload = { ...(refresh && { forceRefresh: true }), ...(provider && { provider }) }
  return computer.query('server.listProviderUsage', payload, list(accountUsageSnapshotShape), {
    timeoutMs: USAGE_TIMEOUT_MS,
  })
}

export function toAccountUsage(snapshot: UsageSnapshot, now: number): AccountUsage {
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
  const unknownStatus = (label: string) => ({ tone: 'unknown', label, detail }) as const
  if (status === 'needs-auth') return unknownStatus(t('Sign in on the computer'))
  if (status === 'unsupported') return unknownStatus(t('This sign-in does not report usage.'))
  if (status === 'error') return unknownStatus(t('Usage unavailable'))
  if (rows.length === 0) return unknownStatus(t('No usage data'))
  const percent = Math.min(...rows.map(({ remainingPercent }) => remainingPercent))
  const planOrDetail = planName ?? detail
  if (percent <= 0) return { tone: 'exhausted', label: t('Usage limit reached'), detail: planOrDetail }
  return {
    tone: percent <= 25 ? 'low' : 'ready',
    label: t('{percent}% left', { percent }),
    detail: planOrDetail,
  }
}
