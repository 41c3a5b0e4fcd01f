// A note or a file that a Tarnbot keeps, as it reads.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { View } from 'react-native'
import { NewerPill } from '@/features/connection/NewerPill'
import { Markdown } from '@/features/markdown/Markdown'
import { useFileText } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { ScrollView } from '@/ui/lists/ScrollView'
import { CodeHeaderTitle, HeaderBlur } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { inMiddle, useColors, widths } from '@/ui/theme/theme'
import { PlacedText } from './PlacedText'
import { FileNotice } from './previews/FileNotice'
import { PreviewLoader } from './previews/PreviewLoader'

export function DocumentRoute() {
  const { documentId = '', title } = useAddressParams<Record<string, string>>()
  return <DocumentScreen documentId={documentId} title={title} />
}

interface DocumentScreenProps {
  documentId: string
  /** Shown until the document brings its own. */
  title?: string
  /** It stands in a stack that has its own way back. Default false. */
  stacked?: boolean
}

export function DocumentScreen({ documentId, title, stacked = false }: DocumentScreenProps) {
  const t = useT()
  const { sheet } = useColors()
  const top = use(HeaderHeightContext) ?? 0
  const reading = useFileText('tarnbot.document', { documentId }, ({ body }) => body)
  const { data, error, refresh } = reading
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={data?.title || title || t('Document')}>{t('Document')}</CodeHeaderTitle>
          ),
          ...(!stacked && { headerLeft: () => <LeaveButton onPress={leaveScreen} /> }),
        }}
      />
      {data ? (
        <ScrollView
          contentContainerStyle={{
            ...inMiddle(widths.chat),
            paddingTop: top + 12,
            paddingHorizontal: 20,
            paddingBottom: 40,
          }}
        >
          <PlacedText place={data.folder ? { folder: data.folder } : null}>
            <Markdown text={data.body} />
          </PlacedText>
        </ScrollView>
      ) : error ? (
        <FileNotice message={error} onRetry={refresh} />
      ) : (
        <PreviewLoader />
      )}
      <HeaderBlur color={sheet} />
      <NewerPill of={reading} top={top} />
    </View>
  )
}
