// Whether an agent on the computer can be used.
import type { ProviderStatus } from '../live/records'

export function isProviderReady({ enabled, readiness, available }: ProviderStatus): boolean {
  if (enabled === false) return false
  return readiness ? readiness.state === 'ready' : available === true
}

/** The same text as long as no agent comes, goes or changes whether it can be used. */
export function providerReadinessSignature(statuses: readonly ProviderStatus[]): string {
  return statuses
    .map(({ instanceId, enabled, readiness, status, available }) =>
      [instanceId, enabled !== false, readiness?.state ?? status, available].join(':'),
    )
    .sort()
    .join('|')
}
