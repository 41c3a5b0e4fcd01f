// Probes measure only in test builds; anywhere else each of their calls is a look at one flag.
import { onceSettled, type VariantFlag } from './variantFlag'

export type { VariantFlag }

export const monotonicNow: () => number =
  typeof performance !== 'undefined' && typeof performance.now === 'function'
    ? () => performance.now()
    : () => Date.now()

export const testBuild = onceSettled(async () => {
  const { appInfo } = await import('@/platform/appInfo')
  return appInfo.variant === 'test'
})
