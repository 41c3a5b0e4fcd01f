// List rows for the coding agents that Tarn supports, such as Codex. Includes agents that aren't installed on the
// computer.
import { createMessageFormatter, getLanguage } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import type { ProviderStatus } from '../live/projectAndThreadRecords'

/**
 * The order of the keys matters, because `STATE_ORDER` is derived from it: moving an entry moves
 * agents in the list.
 */
const STATE_LABELS = {
  ready: { en: 'Connected', zh: '已连接' },
  signIn: { en: 'Not signed in', zh: '未登录' },
  checking: { en: 'Checking…', zh: '检测中…' },
  problem: { en: 'Unavailable', zh: '不可用' },
  missing: { en: 'Not installed', zh: '未安装' },
  off: { en: 'Disabled', zh: '未启用' },
} as const

export type ServiceState = keyof typeof STATE_LABELS

export interface ServiceRow {
  id: string
  provider: string
  name: string
  state: ServiceState
  /**
   * True unless the status says `false`, so it can be true in the state "off" if only the
   * readiness reports the agent as disabled.
   */
  enabled: boolean
  detail?: string
}

/** Sort order of the list: agents that can be used come first. */
const STATE_ORDER = Object.keys(STATE_LABELS)
const PROVIDER_ORDER = [...PROVIDER_LABELS.keys()]
const stateLabel = createMessageFormatter(STATE_LABELS)

const STATE_BY_READINESS: ReadonlyMap<string | undefined, ServiceState> = new Map([
  ['ready', 'ready'],
  ['needsLogin', 'signIn'],
  ['notInstalled', 'missing'],
  ['checking', 'checking'],
  ['error', 'problem'],
])

/**
 * The first match decides: disabled, then readiness, then sign-in, then availability.
 */
export function serviceState({ enabled, readiness, authStatus, available }: ProviderStatus): ServiceState {
  if (enabled === false) return 'off'
  // Must precede the lookup, which turns any "error" into "problem".
  if (readiness?.state === 'error' && readiness.reason === 'disabled') return 'off'
  const reportedState = STATE_BY_READINESS.get(readiness?.state)
  if (reportedState) return reportedState
  // Reached only if the readiness is missing or not in the map. Comes before `available`, because
  // an agent can be available without being signed in.
  if (authStatus === 'unauthenticated') return 'signIn'
  return available ? 'ready' : 'problem'
}

export function serviceRows(statuses: readonly ProviderStatus[]): ServiceRow[] {
  return statuses
    .map((status): ServiceRow => {
      // The state decides both the text and the place in the list. Agents with equal state and
      // provider keep the order in which they were reported.
      const state = serviceState(status)
      const label = stateLabel(getLanguage(), state)
      return {
        id: status.instanceId,
        provider: status.provider,
        name: PROVIDER_LABELS.get(status.provider) ?? status.displayName ?? status.provider,
        state,
        enabled: status.enabled !== false,
        detail: state === 'ready' && status.version ? `${label} · ${status.version}` : label,
      }
    })
    .sort(
      (a, b) =>
        STATE_ORDER.indexOf(a.state) - STATE_ORDER.indexOf(b.state) ||
        providerIndex(a.provider) - providerIndex(b.provider),
    )
}

function providerIndex(provider: string): number {
  const index = PROVIDER_ORDER.indexOf(provider)
  // An index of -1 would put unknown providers first; this puts them after the known ones.
  return index < 0 ? PROVIDER_ORDER.length : index
}
