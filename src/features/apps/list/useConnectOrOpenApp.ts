// Connects an item without leaving the list, if a single tap is enough.
import { useT } from '@/i18n'
import type { AppItem } from '@/tarn/apps/appsListingTypes'
import { failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useStableCallback } from '@/ui/useStableCallback'
import { connectsInOneTap } from '../appListings'
import { failureText } from '../appWording'
import { useAppsStore } from '../useApps'

/** Calls `open` for items that need more than one tap. */
export function useConnectOrOpenApp(open: (item: AppItem) => void): (item: AppItem) => void {
  const t = useT()
  const store = useAppsStore()
  const connect = async (item: AppItem) => {
    const ifStillHere = guardNavigation()
    try {
      const response = await store.connectFromRow(item)
      if (!response || response.pending?.length) ifStillHere(() => open(item))
    } catch (failure) {
      tell(failureDialogTitle(failure, t('Could not connect')), failureText(failure))
    }
  }
  return useStableCallback((item: AppItem) => {
    if (connectsInOneTap(item)) void connect(item)
    else open(item)
  })
}
