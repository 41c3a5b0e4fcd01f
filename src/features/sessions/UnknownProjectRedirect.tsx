// Shown instead of a page whose project this phone doesn't know. Redirects only once the computer has sent its current
// projects, because the project may still appear.
import { type Href, Redirect } from 'expo-router'
import { useConnection } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'

export function UnknownProjectRedirect({ redirectTo }: { redirectTo: Href }) {
  const { catalogIsCurrent } = useConnection()
  const offlineMessage = useNotAvailableOfflineMessage()
  if (catalogIsCurrent) return <Redirect href={redirectTo} />
  return offlineMessage ? <FullPageNotice title={offlineMessage} /> : null
}
