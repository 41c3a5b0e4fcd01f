// Hooks for screens about a single Tarnbot.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { tarnbotConversationId, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { haptics } from '@/ui/haptics'
import { alertFailure } from './tarnbotTexts'

/** Returns undefined if the Tarnbot isn't known yet or was deleted. */
export function useTarnbot(tarnbotId: string): Tarnbot | undefined {
  return useWorkspaceSelector(({ allTarnbots }) => allTarnbots.find(({ id }) => id === tarnbotId))
}

/**
 * Leaves the chat of a Tarnbot that no longer exists. Reloads the phone's lists first, because a new Tarnbot may still
 * be missing there.
 */
export function useCloseDeletedTarnbotChat(tarnbotId: string, isInTarnbotList: boolean): void {
  const router = useRouter()
  const focused = useIsFocused()
  const { connected, error, catalog, refresh } = useConnection()
  const [hasReloaded, setHasReloaded] = useState(false)
  const isMissing = tarnbotId !== '' && !isInTarnbotList && connected
  useEffect(() => {
    if (!isMissing) return
    let isCurrent = true
    refresh().then(() => isCurrent && setHasReloaded(true))
    return () => {
      isCurrent = false
      setHasReloaded(false)
    }
  }, [isMissing, refresh])
  // Don't close the chat after a failed request, because the Tarnbot may still exist.
  const isDeleted = isMissing && hasReloaded && error === null && catalog.tarnbotsUnread === undefined
  useEffect(() => {
    if (isDeleted && focused) router.dismissTo('/')
  }, [isDeleted, focused, router])
}

export type TarnbotAction = 'tarnbot.pause' | 'tarnbot.resume' | 'tarnbot.reset' | 'tarnbot.delete'

/**
 * Returns a function that runs an action and resolves to true if it has succeeded. Errors are shown to the user. `done`
 * is called after a success, before the phone's lists are reloaded.
 */
export function useTarnbotActions(
  tarnbotId: string,
): (action: TarnbotAction, done?: () => void) => Promise<boolean> {
  const { command, refresh } = useConnection()
  const shownTarnbot = useTarnbot(tarnbotId) ?? {}
  return async (action, done) => {
    try {
      if (action === 'tarnbot.delete')
        await outgoingMessageManager.whileDeleting([tarnbotConversationId(tarnbotId)], () =>
          command(action, { tarnbotId, seen: shownTarnbot }),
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
