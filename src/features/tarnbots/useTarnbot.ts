// One Tarnbot, as a screen of its own shows it.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingContent } from '@/features/sessions/outgoing'
import { tarnbotConversationId, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { Tarnbot } from '@/tarn/adapter/records'
import { haptics } from '@/ui/haptics'
import { alertFailure } from './texts'

/** Undefined for one that is gone, or not known yet. */
export function useTarnbot(tarnbotId: string): Tarnbot | undefined {
  return useWorkspaceSelector(({ allTarnbots }) => allTarnbots.find(({ id }) => id === tarnbotId))
}

/**
 * One that was just made may be missing in what the phone knows: it is gone when the computer says so. What lies over
 * its chat stays open.
 */
export function useCloseDeletedTarnbotChat(tarnbotId: string, isKnown: boolean): void {
  const router = useRouter()
  const focused = useIsFocused()
  const { connected, error, catalog, refresh } = useConnection()
  const [hasReloaded, setHasReloaded] = useState(false)
  const isMissing = tarnbotId !== '' && !isKnown && connected
  useEffect(() => {
    if (!isMissing) return
    let isCurrent = true
    refresh().then(() => isCurrent && setHasReloaded(true))
    return () => {
      isCurrent = false
      setHasReloaded(false)
    }
  }, [isMissing, refresh])
  // A reading that failed says nothing about it.
  const isGone = isMissing && hasReloaded && error === null && catalog.tarnbotsUnread === undefined
  useEffect(() => {
    if (isGone && focused) router.dismissTo('/')
  }, [isGone, focused, router])
}

export type TarnbotAction = 'tarnbot.pause' | 'tarnbot.resume' | 'tarnbot.reset' | 'tarnbot.delete'

/** Resolves to whether it was done. What went wrong is told. */
export function useTarnbotActions(
  tarnbotId: string,
): (action: TarnbotAction, done?: () => void) => Promise<boolean> {
  const { command, refresh } = useConnection()
  const seen = useTarnbot(tarnbotId) ?? {}
  return async (action, done) => {
    try {
      if (action === 'tarnbot.delete')
        await outgoingContent.whileDeleting([tarnbotConversationId(tarnbotId)], () =>
          command(action, { tarnbotId, seen }),
        )
      else await command(action, { tarnbotId })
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
