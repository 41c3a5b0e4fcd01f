// Lends the system's back button to what lies over the current screen.
import { useEffect, useEffectEvent } from 'react'
import { onBackButton } from '@/platform/backButton'

export function useBackButton(active: boolean, onBack: () => void): void {
  const back = useEffectEvent(onBack)
  useEffect(() => {
    if (active) return onBackButton(() => back())
  }, [active])
}
