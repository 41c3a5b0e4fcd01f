// The facts of the paired computer on a screen that is looked at.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { cachePerPairing, usePairingCache } from '@/features/connection/pairingCache'
import { computerStores } from '@/features/connection/phoneServices'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAppActive } from '@/ui/activity/appActive'
import { measureWorkAfterTabSwitch } from '@/ui/perf/useMeasureTabRender'
import { ComputerHubStore } from './computerHubStore'

/** After a question without an answer, and while the screen can't be shown. */
const STATUS_RETRY_MS = 5000

export const computerHubStoreOf = cachePerPairing(
  ({ command, computer }) => new ComputerHubStore(command, computerStores.of(computer?.id ?? '')),
)

/** Asked when the screen shows, when the link opens, and when the app comes back: the user may have been there. */
export function useComputerHub() {
  const hubStore = usePairingCache(computerHubStoreOf)
  const isActive = [useAppActive(), useIsComputerConnected()].every(Boolean)
  useFocusEffect(
    useCallback(() => {
      if (!isActive) return
      let retryTimer: ReturnType<typeof setTimeout> | undefined
      let isStopped = false
      const load = async () => {
        const hasStatus = await measureWorkAfterTabSwitch('computer-rpc', () => hubStore.load())
        if (hasStatus) scheduleStatusCheck()
        else if (!isStopped) retryTimer = setTimeout(load, STATUS_RETRY_MS)
      }
      const scheduleStatusCheck = () => {
        if (!isStopped && hubStore.canEnableScreenControl)
          retryTimer = setTimeout(
            () => void hubStore.refreshStatus().then(scheduleStatusCheck),
            STATUS_RETRY_MS,
          )
      }
      const cancelLoad = afterPaint(() => void load())
      return () => {
        isStopped = true
        cancelLoad()
        clearTimeout(retryTimer)
      }
    }, [hubStore, isActive]),
  )
  return {
    facts: hubStore,
    current: useSyncExternalStore(hubStore.subscribe, hubStore.snapshot, hubStore.snapshot),
  }
}
