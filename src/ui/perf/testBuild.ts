// Probes only measure in test builds. In other builds, each call only checks a flag.
import { createLazyBoolean, type LazyBoolean } from './lazyBoolean'

export type { LazyBoolean }

export const monotonicNow: () => number =
  typeof performance !== 'undefined' && typeof performance.now === 'function'
    ? () => performance.now()
    : () => Date.now()

export const testBuild = createLazyBoolean(async () => {
  const { appBuildInfo } = await import('@/platform/appBuildInfo')
  return appBuildInfo.variant === 'test'
})
