// Shapes that check the computer's data about usage, accounts and devices.
import { flag, id, list, nullable, number, optional, or, record, text } from '../shapes/shapes'
import type { UsageSnapshot } from './accountUsageRows'
import type { AuthClient } from './authorizedDevices'
import type { UsageLine } from './removeUsageCosts'
import type { UsageWindow } from './usageLimitTimeWindows'

/**
 * Used for the entries of `limits` below. Inside this module the name hides the browser's global
 * `window`. Only `usedPercent` is listed without a wrapper, because the labels and reset times can
 * be missing.
 */
const window = record<UsageWindow>({
  window: nullable(text),
  windowId: optional(text),
  windowDurationMins: optional(number),
  usedPercent: number,
  resetsAt: nullable(text),
})

const line = record<UsageLine>({ label: text, value: text, subtitle: nullable(text) })

/**
 * Builds on `window` and `line`, which must stay above it: a `const` can't be read before its
 * declaration has run, and this call runs while the module loads.
 */
export const accountUsageSnapshotShape = record<UsageSnapshot>({
  provider: id,
  providerInstanceId: nullable(text),
  instanceId: nullable(text),
  status: nullable(text),
  limits: nullable(list(window)),
  usageLines: nullable(list(line)),
  planName: nullable(text),
  detail: nullable(text),
  stale: optional(flag),
  updatedAt: optional(text),
})

/**
 * The two flags name false as their second argument, so neither is simply optional like `stale`
 * above.
 */
export const authorizedDeviceShape = record<AuthClient>({
  sessionId: id,
  current: or(flag, false),
  connected: or(flag, false),
  lastConnectedAt: nullable(text),
  issuedAt: or(text, ''),
  client: record({
    deviceType: nullable(text),
    os: nullable(text),
    browser: nullable(text),
    label: nullable(text),
  }),
})
