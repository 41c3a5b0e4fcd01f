// Texts of the computer's page, and its list of recent chats.
import { type TextKey, t } from '@/i18n'
import {
  computerUnreachableText,
  outdatedDesktopAppText,
  phoneUnpairedText,
} from '@/i18n/failures/commonFailureTexts'
import { UPDATE_TARN } from '@/i18n/failures/knownFailureMessages'
import { createDateFormatter } from '@/i18n/formats'
import { toSingleLineVisibleText } from '@/i18n/invisibleCharacters'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { type ComputerStatus, isComputerControlReady } from '@/tarn/methods/remoteControlShapes'
import type { ConnectionLineState } from '@/tarn/pairing/connectionStatus'
import { dayStamp } from '@/tarn/words/formatTimesAndDurations'

export interface ComputerConnectionFlags {
  connected: boolean
  removed: boolean
}

type ComputerLocationBadge = 'local' | 'lan' | 'custom'

const BADGE_LABELS: Readonly<Record<ComputerLocationBadge, TextKey>> = {
  local: 'Local',
  lan: 'LAN',
  custom: 'Custom address',
}

/**
 * Returns where the computer is, judging by the address that it was paired with: on the same device, in the local
 * network, or elsewhere.
 */
export function connectionBadgeKind(computerUrl: string | undefined): ComputerLocationBadge {
  const urlMatch = /^https?:\/\/(?:\[([^\]]+)\]|([^:/?#]+))/i.exec(computerUrl ?? '')
  const hostName = (urlMatch?.[1] ?? urlMatch?.[2] ?? '').toLowerCase()
  if (hostName === 'localhost' || hostName === '127.0.0.1' || hostName === '::1') return 'local'
  return /\.local$|^192\.168\.|^10\.|^172\.(?:1[6-9]|2\d|3[01])\./.test(hostName) ? 'lan' : 'custom'
}

export const computerLocationLabel = (computerUrl: string | undefined) =>
  t(BADGE_LABELS[connectionBadgeKind(computerUrl)])

/**
 * Returns the text for the connection status. If the computer can't be reached, it is the same text as in the
 * connection message on other pages.
 */
export function describeConnectionStatus(connectionState: ConnectionLineState, isConnected: boolean): string {
  if (connectionState === 'incompatible') return outdatedDesktopAppText()
  if (connectionState === 'removed') return phoneUnpairedText()
  if (isConnected) return t('Online')
  return connectionState === 'unreachable' ? computerUnreachableText() : t('Reconnecting…')
}

export interface ScreenControlStatusText {
  state: string
  /** What the user can do to make screen control available. */
  guidance?: string
}

/** `computerStatus` is null until the computer has returned it. */
export function describeScreenControlStatus(computerStatus: ComputerStatus | null): ScreenControlStatusText {
  if (!computerStatus) return { state: t('Checking computer status…') }
  if (isComputerControlReady(computerStatus)) return { state: t('Screen control ready') }
  const { availability, health } = computerStatus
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

const formatTime = createDateFormatter({ hour: '2-digit', minute: '2-digit' })

/** Largest absolute timestamp that a JavaScript `Date` supports. */
const MAX_TIMESTAMP_MS = 8.64e15

/**
 * Returns a text such as "09:00–10:30", with the day unless it is today. Returns an empty string for invalid times,
 * such as nanoseconds instead of milliseconds.
 */
export function formatTimeRange(
  interval: { startMs: number; endMs: number } | undefined,
  now: number,
): string {
  if (!interval) return ''
  const times = [interval.startMs, interval.endMs]
  if (times.some(time => Math.abs(time) > MAX_TIMESTAMP_MS)) return ''
  const range = times.map(formatTime).join('–')
  const [[day], [today]] = [dayStamp(interval.startMs, now), dayStamp(now, now)]
  return day === today ? range : `${day} ${range}`
}

/**
 * Adds a suggested prompt to the user's text. Replaces the suggestion that was inserted before, so that the message
 * doesn't ask for both.
 */
export function replaceSuggestion(
  text: string,
  prompt: string,
  suggestions: readonly { prompt: string }[],
): string {
  const toOneLine = (idea: string) => toSingleLineVisibleText(idea).trim()
  // Remove the longest match: a suggestion can begin with the complete text of another one.
  const [previousPrompt = ''] = suggestions
    .map(idea => toOneLine(idea.prompt))
    .filter(idea => text.includes(idea))
    .sort((one, other) => other.length - one.length)
  return [text.replace(previousPrompt, '').trim(), toOneLine(prompt)].filter(Boolean).join(' ')
}

const MAX_RECENT_CHATS = 12
const urgencyOf = ({ waiting, busy }: SessionSummary) => (waiting ? 2 : busy ? 1 : 0)

/** Chats that wait for the user come first, then running ones. */
export function mostUrgentRecentChats(sessions: readonly SessionSummary[]): SessionSummary[] {
  return [...sessions]
    .sort((a, b) => urgencyOf(b) - urgencyOf(a) || (b.updatedAt || 0) - (a.updatedAt || 0))
    .slice(0, MAX_RECENT_CHATS)
}
