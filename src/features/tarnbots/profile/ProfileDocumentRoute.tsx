import { useLocalSearchParams } from 'expo-router'
import { DocumentScreen } from '@/features/files/DocumentScreen'

export function ProfileDocumentRoute() {
  const { documentId = '', title } = useLocalSearchParams<{ documentId?: string; title?: string }>()
  return <DocumentScreen documentId={documentId} title={title} stacked />
}
