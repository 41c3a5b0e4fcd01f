import { DocumentScreen } from '@/features/files/DocumentScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'

export function ProfileDocumentRoute() {
  const { documentId = '', title } = useAddressParams<{ documentId?: string; title?: string }>()
  return <DocumentScreen documentId={documentId} title={title} stacked />
}
