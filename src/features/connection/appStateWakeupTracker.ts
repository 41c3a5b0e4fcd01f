// When the app becomes active again, reports whether it was in the background for a long or a short time. After a long
// time, its socket is probably dead.
import type { WakeKind } from '@/tarn/link/desktopRpcLink'

export const MOBILE_LONG_BACKGROUND_AFTER_MS = 10_000

/** Returns whether the app was in the background for a long or a short time, or null if it wasn't in the background. */
export function classifyAppStateWakeup(backgroundSince: number | null, now: number): WakeKind | null {
  if (backgroundSince === null) return null
  return now - backgroundSince >= MOBILE_LONG_BACKGROUND_AFTER_MS ? 'long' : 'short'
}

interface WakeupOptions {
  onWakeup(kind: WakeKind): void
  onBackground?(): void
  /** The app's state at creation: "active", "background" or another state of the platform. */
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
