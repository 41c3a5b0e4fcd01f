// Provides the computer's status and recent activity, and updates them while the screen is visible.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAppActive } from '@/ui/activity/appActive'
import { measureWorkAfterTabSwitch } from '@/ui/perf/useMeasureTabRender'
import { ComputerOverviewStore } from './computerOverviewStore'

/** Delay before the status is requested again, after a failed request or while the computer's screen can't be shown. */
const STATUS_RETRY_MS = 5000

export const computerOverviewStoreOf = cachePerPairing(
  ({ command, computer }) => new ComputerOverviewStore(command, computerStores.of(computer?.id ?? '')),
)

/**
 * Loads the data when the screen gets the focus, the phone connects, or the app returns to the foreground. The user may
 * have changed settings on the computer in the meantime.
 */
export function useComputerOverview() {
  const overviewStore = usePerPairingCache(computerOverviewStoreOf)
  const isActive = [useAppActive(), useIsComputerConnected()].every(Boolean)
  useFocusEffect(
    useCallback(() => {
      if (!isActive) return
      let retryTimer: ReturnType<typeof setTimeout> | undefined
      let isStopped = false
      const load = async () => {
        const hasStatus = await measureWorkAfterTabSwitch('computer-rpc', () => overviewStore.tryLoad())
        if (hasStatus) scheduleStatusCheck()
        else if (!isStopped) retryTimer = setTimeout(load, STATUS_RETRY_MS)
      }
      const scheduleStatusCheck = () => {
        if (!isStopped && overviewStore.canEnableScreenControl)
          retryTimer = setTimeout(
            () => void overviewStore.refreshStatus().then(scheduleStatusCheck),
            STATUS_RETRY_MS,
          )
      }
      const cancelLoad = afterPaint(() => void load())
      return () => {
        isStopped = true
        cancelLoad()
        clearTimeout(retryTimer)
      }
    }, [overviewStore, isActive]),
  )
  return {
    overviewStore,
    overview: useSyncExternalStore(overviewStore.subscribe, overviewStore.snapshot, overviewStore.snapshot),
  }
}
