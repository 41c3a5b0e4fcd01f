// A document from the library of a Tarnbot or hub, within the sheet of the profile.
import { DocumentScreen } from '@/features/files/DocumentScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

export function ProfileDocumentRoute() {
  const { documentId = '', title } = useRouteParams<{ documentId?: string; title?: string }>()
  return <DocumentScreen documentId={documentId} title={title} stacked />
}
