// Probes measure only in test builds; anywhere else each of their calls is a look at one flag.
import { createLazyFlag, type LazyFlag } from './lazyFlag'

export type { LazyFlag }

export const monotonicNow: () => number =
  typeof performance !== 'undefined' && typeof performance.now === 'function'
    ? () => performance.now()
    : () => Date.now()

export const testBuild = createLazyFlag(async () => {
  const { appBuildInfo } = await import('@/platform/appBuildInfo')
  return appBuildInfo.variant === 'test'
})
