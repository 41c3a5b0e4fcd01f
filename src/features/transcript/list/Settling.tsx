// After "Retry" a chat's rows give way to others. A second quick tap would open whatever has come under the finger.
import { type ReactNode, useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { createListeners } from '@/ui/listeners'

/** Longer than the two taps of an impatient finger are apart. */
export const SETTLING_MS = 500

const listeners = createListeners()
let settled: ReturnType<typeof setTimeout> | undefined

/** Called when the rows are about to change by the user's own press. */
export function holdPresses(): void {
  clearTimeout(settled)
  settled = setTimeout(() => {
    settled = undefined
    listeners.notify()
  }, SETTLING_MS)
  listeners.notify()
}

const isSettling = () => settled !== undefined

export function Settling({ children }: { children: ReactNode }) {
  const holds = useSyncExternalStore(listeners.subscribe, isSettling, isSettling)
  return <View style={holds ? HELD : FILLING}>{children}</View>
}

const FILLING = { position: 'absolute', inset: 0 } as const
const HELD = { ...FILLING, pointerEvents: 'none' } as const
