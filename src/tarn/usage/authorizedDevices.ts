// List rows for the phones and computers that have access to the desktop.
import { t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'

const DAY_AND_MONTH = { month: 'short', day: 'numeric' } as const
const formatDay = createDateFormatter(DAY_AND_MONTH)
const formatDayAndYear = createDateFormatter({ ...DAY_AND_MONTH, year: 'numeric' })

export interface AuthClient {
  sessionId: string
  /** Whether this is the phone that runs the app. */
  current: boolean
  connected: boolean
  /**
   * Without it, `issuedAt` decides the place in the list and the day that is shown.
   */
  lastConnectedAt?: string | null
  issuedAt: string
  client: {
    /** "mobile", "tablet", "desktop" or another value. */
    deviceType?: string | null
    os?: string | null
    browser?: string | null
    label?: string | null
  }
}

export interface DeviceRow {
  id: string
  name: string
  kind: 'phone' | 'computer' | 'other'
  detail: string
  current: boolean
  connected: boolean
}

/** Sorts this phone first, then connected devices, then the others by their last connection. */
export function deviceRows(clients: readonly AuthClient[], now = Date.now()): DeviceRow[] {
  // Compares years in the local time zone. In March 2026, a device last seen in February gets "Feb
  // 3", but one from the year before gets "Dec 30, 2025".
  const isThisYear = (at: number) => new Date(at).getFullYear() === new Date(now).getFullYear()
  // The first `map` creates a new array, so sorting doesn't reorder the caller's. An invalid date
  // counts as 0, because NaN would make the comparison meaningless.
  return clients
    .map(client => ({ client, at: Date.parse(client.lastConnectedAt ?? client.issuedAt) || 0 }))
    .sort(
      (a, b) =>
        Number(b.client.current) - Number(a.client.current) ||
        Number(b.client.connected) - Number(a.client.connected) ||
        b.at - a.at,
    )
    .map(({ client, at }) => deviceRow(client, (isThisYear(at) ? formatDay : formatDayAndYear)(at)))
}

function deviceRow(client: AuthClient, day: string): DeviceRow {
  const { deviceType, label, browser, os } = client.client
  // Missing or empty parts are dropped, so that no separator is left over. If both are missing,
  // the empty text makes the name fall back to the type of device.
  const software = [browser, os].filter(Boolean).join(' · ')
  const status = statusLabel(client, day)
  // The software is added to `detail` only if there is a label. Otherwise it is already the name
  // and would appear twice.
  return {
    id: client.sessionId,
    name: label || software || deviceName(deviceType),
    kind: deviceKind(deviceType),
    detail: label && software ? `${status} · ${software}` : status,
    current: client.current,
    connected: client.connected,
  }
}

function statusLabel({ current, connected, lastConnectedAt }: AuthClient, day: string): string {
  // Comes first because this phone can be connected as well.
  if (current) return t('This phone')
  if (connected) return t('Connected now')
  return lastConnectedAt ? t('Last seen {day}', { day }) : t('Paired {day}', { day })
}

function deviceName(deviceType: string | null | undefined): string {
  if (deviceType === 'mobile') return t('Phone')
  if (deviceType === 'tablet') return t('Tablet')
  return deviceType === 'desktop' ? t('A computer') : t('Unknown device')
}

function deviceKind(deviceType: string | null | undefined): DeviceRow['kind'] {
  if (deviceType === 'mobile' || deviceType === 'tablet') return 'phone'
  return deviceType === 'desktop' ? 'computer' : 'other'
}

const OS_NAMES: ReadonlyMap<string, string> = new Map([
  ['darwin', 'macOS'],
  ['macos', 'macOS'],
  ['win32', 'Windows'],
  ['windows', 'Windows'],
  ['linux', 'Linux'],
  ['android', 'Android'],
  ['ios', 'iOS'],
])

export function osName(osId: string | null | undefined): string | null {
  const id = osId?.trim().toLowerCase()
  // Blank text counts as missing.
  if (!id) return null
  // An unknown ID keeps its lowercase form except for the first letter: "freeBSD" becomes
  // "Freebsd".
  return OS_NAMES.get(id) ?? id.charAt(0).toUpperCase() + id.slice(1)
}

/** Returns the host and port of a URL. Other text is returned unchanged. */
export function addressOf(computerUrl: string): string {
  // `canParse` keeps the constructor from throwing. "desk:3773" also parses, but with "desk:" as
  // the protocol and an empty host, so `||` returns the text itself.
  return (URL.canParse(computerUrl) && new URL(computerUrl).host) || computerUrl
}
