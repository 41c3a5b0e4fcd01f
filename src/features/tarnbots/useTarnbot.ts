// One Tarnbot, as a screen of its own shows it.
import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import type { Tarnbot } from '@/tarn/adapter/records'
import { haptics } from '@/ui/haptics'
import { alertFailure } from './texts'

/** Undefined for one that is hidden here, or gone. */
export function useTarnbot(tarnbotId: string): Tarnbot | undefined {
  return useInWorkspace(({ tarnbots }) => tarnbots.find(({ id }) => id === tarnbotId))
}

/** One that was just made may be missing in what the phone knows: it is gone when the computer says so. */
export function useLeaveGoneTarnbot(tarnbotId: string, isKnown: boolean): void {
  const router = useRouter()
  const { connected, refresh } = useConnection()
  useEffect(() => {
    if (!tarnbotId || isKnown || !connected) return
    let isMissing = true
    refresh().then(() => isMissing && router.replace('/'))
    return () => {
      isMissing = false
    }
  }, [tarnbotId, isKnown, connected, refresh, router])
}

export type TarnbotAct = 'tarnbot.pause' | 'tarnbot.resume' | 'tarnbot.reset' | 'tarnbot.delete'

/** Resolves to whether it was done. What went wrong is told. */
export function useTarnbotActs(tarnbotId: string): (act: TarnbotAct, done?: () => void) => Promise<boolean> {
  const { command, refresh } = useConnection()
  return async (act, done) => {
    try {
      await command(act, { tarnbotId })
    } catch (failure) {
      alertFailure(failure)
      return false
    }
    haptics.success()
    done?.()
    await refresh()
    return true
  }
}
