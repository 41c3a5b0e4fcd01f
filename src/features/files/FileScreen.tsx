// Shows a file from the computer, either as text with line numbers or as a preview.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { ShowNewerVersionButton } from '@/features/connection/ShowNewerVersionButton'
import { Markdown } from '@/features/markdown/Markdown'
import { ReloadMediaOnMount, useContentVersion } from '@/features/media/ReloadMediaOnMount'
import { useFileText } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { type FileKind, fileKind, fileViewer, KIND_LABELS } from '@/tarn/files/fileKind'
import { isOnComputerDisk, type MediaFile } from '@/tarn/files/mediaRef'
import type { FileContent } from '@/tarn/methods/textFileMethods'
import { afterPaint } from '@/ui/activity/afterPaint'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle, HeaderBlur, HeaderButton, HeaderButtons } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useWrapPreference } from '@/ui/navigation/lineWrapPreference'
import { VerbatimText } from '@/ui/text/Text'
import { centeredColumnStyle, maxContentWidths, space, useColors, withAlpha } from '@/ui/theme/theme'
import { baseForRelativePaths } from './baseForRelativePaths'
import { type CodeRow, CodeView } from './CodeView'
import { ContentWithError } from './ContentWithError'
import { MarkdownFileLinksProvider } from './MarkdownFileLinksProvider'
import { CsvFilePreview } from './previews/CsvFilePreview'
import { FilePreview } from './previews/FilePreview'
import { FilePreviewNotice } from './previews/FilePreviewNotice'
import { HtmlFilePreview } from './previews/HtmlFilePreview'
import { PreviewLoader } from './previews/PreviewLoader'
import { useOpenInSystem } from './previews/useOpenInSystem'
import { splitPath } from './splitPath'
import { TruncatedNotice } from './TruncatedNotice'
import { useHighlightedLines } from './useHighlightedLines'

interface FileScreenProps {
  file: MediaFile
  /** The line to scroll to. The file then opens as source text instead of a preview. */
  line?: number
}

/** The user's last choice applies to all files that are opened until the app closes. */
let prefersPreview = true

type PreviewableTextKind = 'html' | 'csv' | 'markdown'

const hasTextPreview = (kind: FileKind): kind is PreviewableTextKind =>
  kind === 'html' || kind === 'csv' || kind === 'markdown'

const isTextKind = (kind: FileKind) => fileViewer(kind) === 'code'

export function FileScreen({ file, line }: FileScreenProps) {
  const t = useT()
  const { sheet } = useColors()
  const top = use(HeaderHeightContext) ?? 0
  const kindByName = fileKind(file.name, file.mimeType)
  const { ref, name: fileName } = file
  const params = isTextKind(kindByName) ? { ref, name: fileName } : null
  const query = useFileText('project.file', params, ({ text }) => text, isOnComputerDisk(ref))
  const { data: content, error, refresh: retry } = query
  const [wrap, toggleWrap] = useWrapPreference()
  const [preview, setPreview] = useState(prefersPreview && !line)
  const { open, opening } = useOpenInSystem(file)
  const path = content?.path ?? ('path' in file.ref ? (file.ref.named ?? file.ref.path) : file.name)
  // The name may suggest a text file, but only the computer knows whether the content is text.
  const kind = content?.kind === 'file' ? 'file' : kindByName
  const previewKind = isTextKind(kind) ? textPreviewKind(kind, path) : undefined
  const isPreviewing = previewKind !== undefined && preview
  const version = useContentVersion(content)
  // Show all lines of a newer version at once, because the user may be reading further down.
  const { lines, isComplete } = useTextLines(content?.text, line !== undefined || version > 0)
  const { name, dir } = splitPath(path)
  const lineCountText =
    lines && isComplete && !content?.truncated ? `\u00a0 ${t('{n} lines', { n: lines.length })}` : ''

  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={name}>
              {isTextKind(kind) ? dir || '/' : t(KIND_LABELS[kind])}
              {isTextKind(kind) && lineCountText && <VerbatimText>{lineCountText}</VerbatimText>}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <BackOrCloseButton onPress={leaveScreen} />,
          headerRight: () => (
            <HeaderButtons>
              {/* A Markdown preview needs the text, so its button appears once the text has loaded. */}
              {previewKind && (content || previewKind !== 'markdown') && (
                <HeaderButton
                  icon={isPreviewing ? 'source' : 'preview'}
                  label={isPreviewing ? t('Show source') : t('Show preview')}
                  onPress={() => {
                    prefersPreview = !isPreviewing
                    setPreview(prefersPreview)
                  }}
                />
              )}
              {lines && isTextKind(kind) && !isPreviewing && (
                <HeaderButton
                  icon="wrap"
                  on={wrap}
                  label={wrap ? t("Don't wrap lines") : t('Wrap lines')}
                  onPress={toggleWrap}
                />
              )}
              <HeaderButton icon="share" label={t('Open in…')} busy={opening} onPress={open} />
            </HeaderButtons>
          ),
        }}
      />
      <ContentWithError query={query}>
        <ReloadMediaOnMount version={version}>
          {!isTextKind(kind) ? (
            <FilePreview file={file} kind={kind} />
          ) : isPreviewing ? (
            <TextPreview file={file} kind={previewKind} {...{ content, version, error, retry }} />
          ) : content && lines ? (
            <SourceView content={content} lines={lines} wrap={wrap} path={path} line={line} />
          ) : error ? (
            <FilePreviewNotice message={error} onRetry={retry} />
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

/** As many lines as fit on a phone's screen. More would delay the first render. */
const INITIAL_LINES = 40
/** Limits the first render as well, because a single line can be very long. */
const INITIAL_CHARS = 8000

/**
 * Returns the first lines immediately. The rest can be tens of thousands of lines, so it follows after the first paint.
 */
function useTextLines(text: string | undefined, needsAll: boolean) {
  const [fullyShownText, setFullyShownText] = useState<string>()
  const isComplete = needsAll || text === undefined || text.length <= INITIAL_CHARS || fullyShownText === text
  useEffect(() => (isComplete ? undefined : afterPaint(() => setFullyShownText(text))), [isComplete, text])
  const lines = useMemo(
    () => (isComplete ? text?.split('\n') : text.slice(0, INITIAL_CHARS).split('\n', INITIAL_LINES)),
    [isComplete, text],
  )
  return { lines, isComplete }
}

function textPreviewKind(kind: FileKind, path: string): PreviewableTextKind | undefined {
  return [kind, fileKind(path)].find(hasTextPreview)
}

interface TextPreviewProps {
  file: MediaFile
  kind: PreviewableTextKind
  content: FileContent | null
  /** Changes whenever the file's content changes. Previews that the computer creates are then loaded again. */
  version: number
  error: string | null
  retry: () => void
}

function TextPreview({ file, kind, content, version, error, retry }: TextPreviewProps) {
  const top = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  if (kind === 'html')
    return (
      <HtmlFilePreview
        key={version}
        file={file}
        inlineHtml={content?.text}
        truncated={content?.truncated}
        {...{ top, bottom }}
      />
    )
  if (kind === 'csv') {
    const { text, truncated = false } = content ?? {}
    return (
      <CsvFilePreview
        key={truncated ? version : 0}
        file={file}
        inlineText={text}
        {...{ truncated, error, retry, top, bottom }}
      />
    )
  }
  if (!content) return error ? <FilePreviewNotice message={error} onRetry={retry} /> : <PreviewLoader />
  return (
    <ScrollView
      contentContainerStyle={{
        ...centeredColumnStyle(maxContentWidths.chat),
        paddingTop: top + space.lg,
        paddingHorizontal: 20,
        paddingBottom: 40,
      }}
    >
      <MarkdownFileLinksProvider relativePathBase={baseForRelativePaths(content.ref ?? file.ref)}>
        <Markdown text={content.text} />
      </MarkdownFileLinksProvider>
      {content.truncated && <TruncatedNotice />}
    </ScrollView>
  )
}

interface SourceViewProps {
  content: FileContent
  lines: readonly string[]
  wrap: boolean
  path: string
  line?: number
}

function SourceView({ content, lines, wrap, path, line }: SourceViewProps) {
  const { accent } = useColors()
  const runs = useHighlightedLines(content.text, path)
  const tone = { row: withAlpha(accent, 0.16), gutter: withAlpha(accent, 0.26), fg: accent }
  const rows = lines.map(
    (text, index): CodeRow => ({
      number: index + 1,
      text,
      ...(index + 1 === line && { tone }),
    }),
  )
  return (
    <CodeView
      rows={rows}
      runs={runs}
      wrap={wrap}
      resetKey={path}
      // A line in the part that is cut off can't be shown. Scroll to the last line instead, where a notice explains
      // what is missing.
      focusLine={line && content.truncated ? Math.min(line, lines.length) : line}
      footer={
        content.truncated ? (
          <View style={{ paddingHorizontal: 20 }}>
            <TruncatedNotice />
          </View>
        ) : undefined
      }
    />
  )
}
