// Tells how long the app was away when it comes back: after a long absence its socket is hardly alive any more.
import type { WakeKind } from '@/tarn/link/desktopLink'

export const MOBILE_LONG_BACKGROUND_AFTER_MS = 10_000

/** Null when the app was not away. */
export function classifyAppStateWakeup(backgroundSince: number | null, now: number): WakeKind | null {
  if (backgroundSince === null) return null
  return now - backgroundSince >= MOBILE_LONG_BACKGROUND_AFTER_MS ? 'long' : 'short'
}

interface WakeupOptions {
  onWakeup(kind: WakeKind): void
  onBackground?(): void
  /** "active", "background" or another word of the platform. */
  initialState?: string
  now?(): number
}

export function createAppStateWakeupTracker({
  onWakeup,
  onBackground,
  initialState,
  now = Date.now,
}: WakeupOptions): { handleAppStateChange(state: string): void } {
  let backgroundSince = initialState === 'background' ? now() : null
  return {
    handleAppStateChange(state) {
      if (state === 'background') {
        backgroundSince = now()
        onBackground?.()
      } else if (state === 'active') {
        const kind = classifyAppStateWakeup(backgroundSince, now())
        backgroundSince = null
        if (kind) onWakeup(kind)
      }
    },
  }
}
