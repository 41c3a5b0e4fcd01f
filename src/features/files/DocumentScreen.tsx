// Shows a note or file from a Tarnbot's documents. Texts are shown as formatted Markdown.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { View } from 'react-native'
import { ShowNewerVersionButton } from '@/features/connection/ShowNewerVersionButton'
import { Markdown } from '@/features/markdown/Markdown'
import { ReloadMediaOnMount, useContentVersion } from '@/features/media/ReloadMediaOnMount'
import { useFileText } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import type { TarnbotDocument } from '@/tarn/methods/tarnbotFileMethods'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle, HeaderBlur } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { centeredColumnStyle, maxContentWidths, useColors } from '@/ui/theme/theme'
import { ContentWithError } from './ContentWithError'
import { MarkdownFileLinksProvider } from './MarkdownFileLinksProvider'
import { FilePreview } from './previews/FilePreview'
import { FilePreviewNotice } from './previews/FilePreviewNotice'
import { PreviewLoader } from './previews/PreviewLoader'
import { TruncatedNotice } from './TruncatedNotice'

/**
 * Takes its input from the route. `documentId` falls back to an empty string because the screen
 * requires a string, while a missing title may stay undefined.
 */
export function DocumentRoute() {
  const { documentId = '', title } = useRouteParams<Record<string, string>>()
  return <DocumentScreen documentId={documentId} title={title} />
}

interface DocumentScreenProps {
  documentId: string
  /** Shown until the document has loaded, and if the document has no title. */
  title?: string
  /** The surrounding navigator already shows a back button. Default false. */
  stacked?: boolean
}

/**
 * What the query holds decides what is shown, in this order: a file gets the file preview, other
 * data is shown as text, an error without data gives a notice with a retry, and until then there
 * is a loader. Data comes before the error, so a document that fails to load again stays on
 * screen, and `ContentWithError` can put the refusal above it.
 */
export function DocumentScreen({ documentId, title, stacked = false }: DocumentScreenProps) {
  const t = useT()
  const { sheet } = useColors()
  // Read outside `ContentWithError`, so it stays the full header height even while an error is
  // shown. The button for a newer version is placed with it.
  const top = use(HeaderHeightContext) ?? 0
  const query = useFileText('tarnbot.document', { documentId }, ({ body }) => body)
  const { data, error, refresh } = query
  const version = useContentVersion(data)
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          // `||` also skips an empty title: the loaded title comes first, then the one passed in,
          // then the general word.
          headerTitle: () => (
            <CodeHeaderTitle name={data?.title || title || t('Document')}>{t('Document')}</CodeHeaderTitle>
          ),
          ...(!stacked && { headerLeft: () => <BackOrCloseButton onPress={leaveScreen} /> }),
        }}
      />
      <ContentWithError query={query}>
        <ReloadMediaOnMount version={version}>
          {data?.file ? (
            <FilePreview file={data.file} kind="file" />
          ) : data ? (
            <DocumentText document={data} />
          ) : error ? (
            <FilePreviewNotice message={error} onRetry={refresh} />
          ) : (
            <PreviewLoader />
          )}
        </ReloadMediaOnMount>
      </ContentWithError>
      <HeaderBlur color={sheet} />
      <ShowNewerVersionButton query={query} top={top} />
    </View>
  )
}

/**
 * A component of its own because a hook sees only the providers above the component that calls it.
 * `DocumentScreen` renders `ContentWithError` itself, so a read there would miss the changed
 * height. With a header of 72, the text starts at 84 without an error; below one it starts at 12,
 * since the error has already left the 72.
 */
function DocumentText({ document }: { document: TarnbotDocument }) {
  // Don't use the screen's value, because `ContentWithError` changes it to 0 below an error.
  const top = use(HeaderHeightContext) ?? 0
  // The notice about a cut text is inside the scroll view, so it follows the end of the text.
  // Without a folder, the links provider gets null as the base for relative paths.
  return (
    <ScrollView
      contentContainerStyle={{
        ...centeredColumnStyle(maxContentWidths.chat),
        paddingTop: top + 12,
        paddingHorizontal: 20,
        paddingBottom: 40,
      }}
    >
      <MarkdownFileLinksProvider relativePathBase={document.folder ? { folder: document.folder } : null}>
        <Markdown text={document.body} />
      </MarkdownFileLinksProvider>
      {document.truncated && <TruncatedNotice />}
    </ScrollView>
  )
}
