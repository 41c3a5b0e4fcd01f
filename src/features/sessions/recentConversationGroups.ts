// Groups recent conversations by day, week and month, for lists with date headings.
import { t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'
import type { RecentConversation } from './recentConversations'

/**
 * A list has at most one group of each of these kinds, so the kind can serve as the id. Months
 * need the year and month in theirs.
 */
interface NamedGroup {
  id: 'pinned' | 'today' | 'yesterday' | 'week' | 'earlier'
  kind: 'pinned' | 'today' | 'yesterday' | 'week' | 'earlier'
  rows: RecentConversation[]
}

interface MonthGroup {
  /** "month:2025-0" is January 2025. */
  id: `month:${number}-${number}`
  kind: 'month'
  rows: RecentConversation[]
  year: number
  /** 0 is January. */
  month: number
}

export type RecentGroup = NamedGroup | MonthGroup

/**
 * Returns midnight in local time, `days` days after `time`. Don't add hours instead, because with daylight saving time,
 * some days have 23 or 25.
 */
function dayStart(time: number, days = 0): number {
  const date = new Date(time)
  // The Date constructor carries over days outside the month: for 1 March and `days` -1 it gets
  // day 0, which is the last day of February.
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()
}

/** Weeks begin on Monday. */
function weekStart(time: number): number {
  // `getDay()` is 0 on Sunday, so (0 + 6) % 7 goes back six days, while Monday gives 7 % 7 = 0.
  return dayStart(time, -((new Date(time).getDay() + 6) % 7))
}

export function groupRecents(conversations: readonly RecentConversation[], now: number): RecentGroup[] {
  const [today, yesterday, week] = [dayStart(now), dayStart(now, -1), weekStart(now)]
  const createGroup = (kind: NamedGroup['kind']): NamedGroup => ({ id: kind, kind, rows: [] })
  const groups = {
    pinned: createGroup('pinned'),
    today: createGroup('today'),
    yesterday: createGroup('yesterday'),
    week: createGroup('week'),
    earlier: createGroup('earlier'),
  }
  const months = new Map<string, MonthGroup>()
  const monthOf = (at: number): MonthGroup => {
    const date = new Date(at)
    const [year, month] = [date.getFullYear(), date.getMonth()]
    const id = `month:${year}-${month}` as const
    const group = months.get(id) ?? { id, kind: 'month', rows: [], year, month }
    months.set(id, group)
    return group
  }
  // The order of these checks matters. A pinned chat ignores its date, a time of 0 must be caught
  // before it is taken for a date around 1970, and a future time counts as today. On a Monday,
  // Sunday is still yesterday, although it lies before `week`.
  const groupOf = (row: RecentConversation): RecentGroup => {
    if (row.kind === 'chat' && row.pinned) return groups.pinned
    if (!row.at) return groups.earlier
    if (row.at >= today) return groups.today
    if (row.at >= yesterday) return groups.yesterday
    return row.at >= week ? groups.week : monthOf(row.at)
  }
  // Rows keep the order of the input within their group; only the months are sorted below.
  for (const row of conversations) groupOf(row).rows.push(row)
  const byMonth = [...months.values()].sort((a, b) => b.year - a.year || b.month - a.month)
  const { pinned, earlier } = groups
  const ordered = [pinned, groups.today, groups.yesterday, groups.week, ...byMonth, earlier]
  return ordered.filter(group => group.rows.length > 0)
}

const monthName = createDateFormatter({ month: 'long' })
const monthAndYear = createDateFormatter({ month: 'long', year: 'numeric' })

export function groupLabel(group: RecentGroup): string {
  switch (group.kind) {
    case 'pinned':
      return t('Pinned')
    case 'today':
      return t('Today')
    case 'yesterday':
      return t('Yesterday')
    case 'week':
      return t('Earlier this week')
    case 'earlier':
      return t('Earlier')
    case 'month': {
      // Months of other years need the year, or March 2025 and March 2026 could have the same
      // heading.
      const name = group.year === new Date().getFullYear() ? monthName : monthAndYear
      return name(new Date(group.year, group.month, 1).getTime())
    }
  }
}
