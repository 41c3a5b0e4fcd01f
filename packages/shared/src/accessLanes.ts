// An access lane determines how an account can use managed models: who signs in the account, where its traffic is
// routed, and which models it may use.
export const TARN_ACCESS_LANES = ['cn', 'global', 'enterprise'] as const
export type AccessLane = (typeof TARN_ACCESS_LANES)[number]

export const TARN_REALMS = ['cn', 'global'] as const
export type Realm = (typeof TARN_REALMS)[number]

/** "domestic" allows only models of domestic origin. */
export const TARN_MODEL_SCOPES = ['domestic', 'all'] as const
export type ModelScope = (typeof TARN_MODEL_SCOPES)[number]

export interface AccessLaneSpec {
  lane: AccessLane
  /** Who signs in the accounts on this lane. */
  authority: string
  /** Where model traffic is routed. */
  realm: Realm
  modelScope: ModelScope
}

export const TARN_ACCESS_LANE_SPECS: Readonly<Record<AccessLane, AccessLaneSpec>> = {
  cn: { lane: 'cn', authority: 'memfire-phone', realm: 'cn', modelScope: 'domestic' },
  global: { lane: 'global', authority: 'supabase-google', realm: 'global', modelScope: 'all' },
  enterprise: { lane: 'enterprise', authority: 'tarn-enterprise-key', realm: 'cn', modelScope: 'all' },
}

export function isTarnAccessLane(value: unknown): value is AccessLane {
  return TARN_ACCESS_LANES.some(lane => lane === value)
}

export function tarnAccessLaneForAuthority(signInAuthority: string): AccessLane {
  if (signInAuthority === TARN_ACCESS_LANE_SPECS.cn.authority) return 'cn'
  return signInAuthority === TARN_ACCESS_LANE_SPECS.global.authority ? 'global' : 'enterprise'
}
