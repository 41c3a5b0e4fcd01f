// The agents installed on the computer, as rows of a list.
import { getLanguage, messagesFrom } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import type { ProviderStatus } from '../live/records'

/**
 * Also defines the order of the list through `STATES`, so new entries belong where their agents
 * should appear.
 */
const WORDS = {
  ready: { en: 'Connected', zh: '已连接' },
  signIn: { en: 'Not signed in', zh: '未登录' },
  checking: { en: 'Checking…', zh: '检测中…' },
  problem: { en: 'Unavailable', zh: '不可用' },
  missing: { en: 'Not installed', zh: '未安装' },
  off: { en: 'Disabled', zh: '未启用' },
} as const

export type ServiceState = keyof typeof WORDS

export interface ServiceRow {
  id: string
  provider: string
  name: string
  state: ServiceState
  enabled: boolean
  detail?: string
}

/** In the order of the list: what can be used comes first. */
const STATES = Object.keys(WORDS)
const PROVIDERS = [...PROVIDER_LABELS.keys()]
const say = messagesFrom(WORDS)

const STATE_BY_READINESS: ReadonlyMap<string | undefined, ServiceState> = new Map([
  ['ready', 'ready'],
  ['needsLogin', 'signIn'],
  ['notInstalled', 'missing'],
  ['checking', 'checking'],
  ['error', 'problem'],
])

/**
 * Goes from the strongest statement to the weakest. An agent with `enabled: false` is "off" even
 * if its readiness is "ready".
 */
export function serviceState({ enabled, readiness, authStatus, available }: ProviderStatus): ServiceState {
  if (enabled === false) return 'off'
  // A disabled agent can be reported as an error. Only the reason tells it apart from a real
  // problem, so this has to run before the map is used.
  if (readiness?.state === 'error' && readiness.reason === 'disabled') return 'off'
  // A missing readiness looks up `undefined`, finds nothing and leaves the decision to the fields
  // below.
  const told = STATE_BY_READINESS.get(readiness?.state)
  if (told) return told
  if (authStatus === 'unauthenticated') return 'signIn'
  // A missing `available` counts as not available.
  return available ? 'ready' : 'problem'
}

export function serviceRows(statuses: readonly ProviderStatus[]): ServiceRow[] {
  return statuses
    .map((status): ServiceRow => {
      const state = serviceState(status)
      const words = say(getLanguage(), state)
      // The version is shown only for agents that are ready. For the others, `detail` is just the
      // state.
      return {
        id: status.instanceId,
        provider: status.provider,
        name: PROVIDER_LABELS.get(status.provider) ?? status.displayName ?? status.provider,
        state,
        enabled: status.enabled !== false,
        detail: state === 'ready' && status.version ? `${words} · ${status.version}` : words,
      }
    })
    .sort(
      (a, b) =>
        STATES.indexOf(a.state) - STATES.indexOf(b.state) ||
        providerPlace(a.provider) - providerPlace(b.provider),
    )
}

function providerPlace(provider: string): number {
  const place = PROVIDERS.indexOf(provider)
  // Providers without a label share the place after the last known one, and the stable sort keeps
  // their reported order.
  return place < 0 ? PROVIDERS.length : place
}
