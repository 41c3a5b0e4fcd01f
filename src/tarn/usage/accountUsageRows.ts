// Prepares the usage that the computer reports for each account, so that screens can draw it.
import { getLanguage, t } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import { filterNonMonetaryUsageLines, hasCurrencyAmount, type UsageLine } from './removeUsageCosts'
import { resetWords, type UsageWindow, usageWindowLabel } from './usageLimitTimeWindows'
import {
  clampUsagePercent,
  formatUsedPercent,
  type UsageTone,
  usageToneFromUsed,
  usedFraction,
} from './usagePercent'

/** One account in the response to "server.listProviderUsage". */
export interface UsageSnapshot {
  provider: string
  providerInstanceId?: string | null
  /** Another field for the account's ID, used if `providerInstanceId` is missing. */
  instanceId?: string | null
  /** "needs-auth", "unsupported" or "error". With any other value, the figures are valid. */
  status?: string | null
  limits?: UsageWindow[] | null
  usageLines?: UsageLine[] | null
  planName?: string | null
  detail?: string | null
  stale?: boolean
  updatedAt?: string
}

export const accountId = ({ providerInstanceId, instanceId, provider }: UsageSnapshot): string =>
  providerInstanceId ?? instanceId ?? provider

/** The usage of one account in one time window, such as the last five hours. */
export interface UsageRow {
  id: string
  /** Name of the window: "5h", "Daily", "Weekly", "Monthly" or the provider's own name. */
  label: string
  /** Whole percent, like `remainingPercent`. */
  usedPercent: number
  remainingPercent: number
  usedFraction: number
  tone: UsageTone
  /** "Resets in 2h 5m", for example. Null if the reset time is unknown. */
  reset: string | null
}

/** The usage of one account, ready to be displayed. */
export interface UsageCard {
  id: string
  provider: string
  plan: string | null
  rows: UsageRow[]
  lines: Pick<UsageLine, 'label' | 'value'>[]
  note: string | null
  stale: boolean
}

const WINDOW_ORDER = ['5h', 'Daily', 'Weekly', 'Monthly']

/** Returns one row for each window. If a window is reported twice, the higher usage counts. */
export function usageRows({ limits }: UsageSnapshot, now: number): UsageRow[] {
  const windows = new Map<string, { window: UsageWindow; label: string; used: number }>()
  for (const window of limits ?? []) {
    if (typeof window.usedPercent !== 'number' || Number.isNaN(window.usedPercent)) continue
    const label = usageWindowLabel(window)
    const id = window.windowId || label
    const used = Math.min(100, Math.max(0, window.usedPercent))
    const existing = windows.get(id)
    if (!existing || used > existing.used) windows.set(id, { window, label, used })
  }
  const rows = [...windows].map(([id, { window, label, used }]): UsageRow => {
    // Don't round up to 100, because the agent can still work until the limit is reached.
    const usedPercent = used < 100 ? Math.min(99, clampUsagePercent(used)) : 100
    return {
      id,
      label,
      usedPercent,
      remainingPercent: 100 - usedPercent,
      usedFraction: usedFraction(usedPercent),
      tone: usageToneFromUsed(usedPercent),
      reset: resetWords(window.resetsAt, now),
    }
  })
  return rows.sort((a, b) => windowIndex(a.label) - windowIndex(b.label))
}

function windowIndex(label: string): number {
  const index = WINDOW_ORDER.indexOf(label)
  return index < 0 ? WINDOW_ORDER.length : index
}

export function shouldShowUsageCard(snapshot: UsageSnapshot): boolean {
  return snapshot.status !== 'needs-auth'
}

/** Accounts without a sign-in are left out, unless there are no others. */
export function usageCards(snapshots: readonly UsageSnapshot[], now: number): UsageCard[] {
  const signedIn = snapshots.filter(shouldShowUsageCard)
  return (signedIn.length > 0 ? signedIn : snapshots).map(snapshot => {
    const rows = usageRows(snapshot, now)
    const lines = filterNonMonetaryUsageLines(snapshot.usageLines ?? [])
    return {
      id: accountId(snapshot),
      provider: PROVIDER_LABELS.get(snapshot.provider) ?? snapshot.provider,
      plan: snapshot.planName ?? null,
      rows,
      lines: lines.map(({ label, value }) => ({ label, value })),
      note: noteOf(snapshot, rows.length + lines.length > 0),
      stale: snapshot.stale === true,
    }
  })
}

function noteOf({ status, detail }: UsageSnapshot, hasFigures: boolean): string | null {
  if (status === 'needs-auth') return t('Not signed in on the computer, so its usage cannot be read.')
  if (status === 'unsupported') return t('This sign-in does not report usage.')
  if (status === 'error') return detail && !hasCurrencyAmount(detail) ? detail : t('Could not read usage.')
  return hasFigures ? null : t('No usage reported yet.')
}

/** The highest usage of any window in any account; null if there is none. */
export function usageSummary(cards: readonly UsageCard[]): string | null {
  const used = cards.flatMap(({ rows }) => rows.map(row => row.usedPercent))
  return used.length > 0 ? formatUsedPercent(Math.max(...used), getLanguage()) : null
}
