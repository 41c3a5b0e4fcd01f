// In place of a page whose project this phone doesn't know. The computer may only not have named its projects yet, as
// after a start that found no kept list: whoever was led away then would write into another chat.
import { type Href, Redirect } from 'expo-router'
import { useConnection } from '@/features/connection/useConnection'
import { useNotSavedOnPhoneReason } from '@/features/connection/useConnectionLine'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'

export function UnknownProjectRedirect({ redirectTo }: { redirectTo: Href }) {
  const { catalogIsCurrent } = useConnection()
  const notSavedReason = useNotSavedOnPhoneReason()
  if (catalogIsCurrent) return <Redirect href={redirectTo} />
  return notSavedReason ? <FullPageNotice title={notSavedReason} /> : null
}
