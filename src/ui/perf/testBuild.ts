// Probes only measure in test builds. In other builds, each call only checks a flag.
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
