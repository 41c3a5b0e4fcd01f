// Blocks presses for a moment after the user has retried a turn or edited a message. Both replace the last rows of the
// chat, and a second tap could hit whatever has moved under the finger.
import { type ReactNode, useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { createListeners } from '@/ui/listeners'

/** Longer than the time between two impatient taps. */
export const PRESS_BLOCK_MS = 500

const listeners = createListeners()
let blockTimer: ReturnType<typeof setTimeout> | undefined

/** Call this when the user has pressed something that will replace the rows. */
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
