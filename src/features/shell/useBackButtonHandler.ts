// While `isActive`, the system's back button calls `onBack` instead of leaving the screen. For panels on top of a
// screen.
import { useEffect, useEffectEvent } from 'react'
import { onBackButton } from '@/platform/backButton'
import { useRegisterOpenOverlay } from '@/ui/navigation/navigateIfStillOnPage'

export function useBackButtonHandler(isActive: boolean, onBack: () => void): void {
  useRegisterOpenOverlay(isActive)
  const back = useEffectEvent(onBack)
  useEffect(() => {
    if (isActive) return onBackButton(() => back())
  }, [isActive])
}
