// Lends the system's back button to what lies over the current screen.
import { useEffect, useEffectEvent } from 'react'
import { onBackButton } from '@/platform/backButton'
import { useOverPages } from '@/ui/navigation/fromHere'

export function useBackButton(active: boolean, onBack: () => void): void {
  useOverPages(active)
  const back = useEffectEvent(onBack)
  useEffect(() => {
    if (active) return onBackButton(() => back())
  }, [active])
}
