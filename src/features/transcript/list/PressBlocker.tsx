// After "Retry" a chat's rows give way to others. A second quick tap would open whatever has come under the finger.
import { type ReactNode, useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { createListeners } from '@/ui/listeners'

/** Longer than the two taps of an impatient finger are apart. */
export const PRESS_BLOCK_MS = 500

const listeners = createListeners()
let blockTimer: ReturnType<typeof setTimeout> | undefined

/** Called when the rows are about to change by the user's own press. */
export function blockPressesBriefly(): void {
  clearTimeout(blockTimer)
  blockTimer = setTimeout(() => {
    blockTimer = undefined
    listeners.notify()
  }, PRESS_BLOCK_MS)
  listeners.notify()
}

const isBlocked = () => blockTimer !== undefined

export function PressBlocker({ children }: { children: ReactNode }) {
  const blocksPresses = useSyncExternalStore(listeners.subscribe, isBlocked, isBlocked)
  return <View style={blocksPresses ? BLOCKED_STYLE : FILLING}>{children}</View>
}

const FILLING = { position: 'absolute', inset: 0 } as const
const BLOCKED_STYLE = { ...FILLING, pointerEvents: 'none' } as const
