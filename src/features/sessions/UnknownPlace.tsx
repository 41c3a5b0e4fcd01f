// In place of a page whose project this phone doesn't know. The computer may only not have named its projects yet, as
// after a start that found no kept list: whoever was led away then would write into another chat.
import { type Href, Redirect } from 'expo-router'
import { useConnection } from '@/features/connection/useConnection'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { PlainPage } from '@/ui/navigation/PlainPage'

export function UnknownPlace({ instead }: { instead: Href }) {
  const { catalogIsCurrent } = useConnection()
  const nothingSaved = useNothingSaved()
  if (catalogIsCurrent) return <Redirect href={instead} />
  return nothingSaved ? <PlainPage title={nothingSaved} /> : null
}
