// Determines whether the user's Tarn account gives access to the managed models, and provides the texts for it.
import { createMessageFormatter } from '@/i18n'

export type TarnUsageState = 'enterprise' | 'ready' | 'checking' | 'signed-out' | 'unavailable'

/**
 * State of each way to sign in, as reported by the desktop: a cloud account, a phone number (`phoneState`) or an
 * enterprise key. Missing if the desktop didn't respond.
 */
export interface SignInMethodStates {
  /**
   * `configured` matters only while nobody is signed in. After that, `modelGatewayConfigured`
   * decides whether the models can be used.
   */
  accountState?: { authenticated?: boolean; configured?: boolean; modelGatewayConfigured?: boolean } | null
  phoneState?: { authenticated?: boolean; configured?: boolean } | null
  enterpriseState?: EnterpriseKeyState | null
  pending: boolean
  failed: boolean
}

interface EnterpriseKeyState {
  authenticated?: boolean
  /**
   * Decides whether the key is preferred to a personal sign-in when there are both.
   */
  active?: boolean
  configured?: boolean
  modelGatewayStatus?: string | null
}

/**
 * Other values, even a missing status, don't count as a refusal. The type `unknown` lets
 * `includes` accept any of them.
 */
const REFUSED_BY_GATEWAY: readonly unknown[] = ['auth-denied', 'no-entitlement']

export function resolveTarnUsageState(signInMethods: SignInMethodStates): TarnUsageState {
  const { accountState, phoneState, enterpriseState, pending, failed } = signInMethods
  const hasPersonalSignIn = phoneState?.authenticated || accountState?.authenticated
  // The key counts if it is active or the only sign-in. With `active: false` and a signed-in
  // phone, the checks below decide instead.
  if (enterpriseState?.authenticated && (enterpriseState.active || !hasPersonalSignIn)) {
    const isRefused = REFUSED_BY_GATEWAY.includes(enterpriseState.modelGatewayStatus)
    return enterpriseState.configured && !isRefused ? 'enterprise' : 'unavailable'
  }
  // The phone number goes before the cloud account: if it is signed in but not configured, the
  // result is "unavailable" whatever the account says.
  if (phoneState?.authenticated) return phoneState.configured ? 'ready' : 'unavailable'
  if (accountState?.authenticated) return accountState.modelGatewayConfigured ? 'ready' : 'unavailable'
  // Comes after the sign-ins, so that one that is already known isn't hidden while other responses
  // are pending.
  if (pending) return 'checking'
  // One state that did arrive is enough to go on, even after a failure.
  if (failed && !accountState && !phoneState && !enterpriseState) return 'unavailable'
  // Someone can be "signed-out" only if there is at least one configured way to sign in.
  const configured = accountState?.configured || phoneState?.configured || enterpriseState?.configured
  return configured ? 'signed-out' : 'unavailable'
}

export const TARN_USAGE_MESSAGES = {
  'settings.usage.status.notSignedIn': { en: 'Not signed in', zh: '未登录' },
  'settings.usage.status.connected': { en: 'Connected', zh: '已连接' },
  'settings.usage.status.unavailable': { en: 'Unavailable', zh: '暂不可用' },
  'settings.usage.tarn.checking': { en: 'Checking your Tarn account…', zh: '正在检查你的 Tarn 账号…' },
  'settings.usage.tarn.retryAction': { en: 'Retry', zh: '重试' },
  'settings.usage.personal.title': { en: 'Provider usage', zh: '个人模型账号限额' },
  'settings.usage.personal.emptyTitle': {
    en: 'No personal CLI accounts connected',
    zh: '尚未连接个人模型账号',
  },
} as const

type TarnUsageMessageKey = keyof typeof TARN_USAGE_MESSAGES

export const tarnUsageMessage = createMessageFormatter(TARN_USAGE_MESSAGES)

/**
 * The `Record` type makes the compiler demand a text for each state. "ready" and "enterprise"
 * share one.
 */
const STATUS_KEYS: Readonly<Record<TarnUsageState, TarnUsageMessageKey>> = {
  ready: 'settings.usage.status.connected',
  enterprise: 'settings.usage.status.connected',
  'signed-out': 'settings.usage.status.notSignedIn',
  checking: 'settings.usage.tarn.checking',
  unavailable: 'settings.usage.status.unavailable',
}

export function tarnUsageStatusKey(state: TarnUsageState): TarnUsageMessageKey {
  return STATUS_KEYS[state]
}
