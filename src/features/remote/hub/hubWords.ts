// What the page of the computer says about it.
import { type TextKey, t } from '@/i18n'
import { outdated, removed, unreachable } from '@/i18n/failures/sentences'
import { UPDATE_TARN } from '@/i18n/failures/signs'
import { dateFormat } from '@/i18n/formats'
import { visibleInOneLine } from '@/i18n/visibleText'
import type { SessionSummary } from '@/tarn/adapter/records'
import { type ComputerStatus, isComputerControlReady } from '@/tarn/methods/computerRecords'
import type { ConnectionLineState } from '@/tarn/pairing/connectionLine'
import { dayStamp } from '@/tarn/words/times'

export interface Reachable {
  connected: boolean
  removed: boolean
}

type ConnectionBadge = 'local' | 'lan' | 'custom'

const BADGES: Readonly<Record<ConnectionBadge, TextKey>> = {
  local: 'Local',
  lan: 'LAN',
  custom: 'Custom address',
}

/** How near the computer is, by the address that it was paired with. */
export function connectionBadgeKind(origin: string | undefined): ConnectionBadge {
  const host = /^https?:\/\/(?:\[([^\]]+)\]|([^:/?#]+))/i.exec(origin ?? '')
  const name = (host?.[1] ?? host?.[2] ?? '').toLowerCase()
  if (name === 'localhost' || name === '127.0.0.1' || name === '::1') return 'local'
  return /\.local$|^192\.168\.|^10\.|^172\.(?:1[6-9]|2\d|3[01])\./.test(name) ? 'lan' : 'custom'
}

export const badgeLabel = (origin: string | undefined) => t(BADGES[connectionBadgeKind(origin)])

/** In the words of every other page, and as soon as they say it. */
export function reachWords(line: ConnectionLineState, connected: boolean): string {
  if (line === 'incompatible') return outdated()
  if (line === 'removed') return removed()
  if (connected) return t('Online')
  return line === 'unreachable' ? unreachable() : t('Reconnecting…')
}

export interface ControlWords {
  state: string
  /** What the user can do about it. */
  guidance?: string
}

/** Null stands for a computer that has not said yet how its screen is. */
export function controlWords(status: ComputerStatus | null): ControlWords {
  if (!status) return { state: t('Checking computer status…') }
  if (isComputerControlReady(status)) return { state: t('Screen control ready') }
  const { availability, health } = status
  if (availability.kind === 'available' && !health.captureAvailable)
    return {
      state: t('Screen capture unavailable'),
      guidance: t('Tarn needs screen capture permission on your computer to show the screen.'),
    }
  if (availability.kind === 'outdated')
    return { state: t('Screen control not enabled'), guidance: t(UPDATE_TARN) }
  return {
    state: t('Screen control not enabled'),
    guidance:
      availability.kind === 'unsupported-platform'
        ? t('This computer does not support remote screen control.')
        : t(
            'Screen control is not enabled on your computer yet. Open Tarn on your computer → Settings → Computer use to turn it on.',
          ),
  }
}

const minute = dateFormat({ hour: '2-digit', minute: '2-digit' })

/** The last moment that a date can be, either way. */
const LAST_TIME = 8.64e15

/** With its day unless that is today's. Empty for times that are none, as those in nanoseconds. */
export function formatTimeRange(
  interval: { startMs: number; endMs: number } | undefined,
  now: number,
): string {
  if (!interval) return ''
  const times = [interval.startMs, interval.endMs]
  if (times.some(time => Math.abs(time) > LAST_TIME)) return ''
  const range = times.map(minute).join('–')
  const [[day], [today]] = [dayStamp(interval.startMs, now), dayStamp(now, now)]
  return day === today ? range : `${day} ${range}`
}

/** An idea takes the place of the one chosen before it: together they would ask for both. The user's own words stay. */
export function withIdea(text: string, prompt: string, ideas: readonly { prompt: string }[]): string {
  const words = (idea: string) => visibleInOneLine(idea).trim()
  // One may begin with the words of another.
  const [chosen = ''] = ideas
    .map(idea => words(idea.prompt))
    .filter(idea => text.includes(idea))
    .sort((one, other) => other.length - one.length)
  return [text.replace(chosen, '').trim(), words(prompt)].filter(Boolean).join(' ')
}

const MOST_CHATS = 12
const rankOf = ({ waiting, busy }: SessionSummary) => (waiting ? 2 : busy ? 1 : 0)

/** Who waits for the user comes first, then who works. */
export function recentChats(sessions: readonly SessionSummary[]): SessionSummary[] {
  return [...sessions]
    .sort((a, b) => rankOf(b) - rankOf(a) || (b.updatedAt || 0) - (a.updatedAt || 0))
    .slice(0, MOST_CHATS)
}
