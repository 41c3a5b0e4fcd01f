// One file of the computer: its text with line numbers, or how it looks.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { NewerPill } from '@/features/connection/NewerPill'
import { Markdown } from '@/features/markdown/Markdown'
import { OpenedAnew } from '@/features/media/OpenedAnew'
import { useFileText } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { type FileKind, fileKind, fileViewer, KIND_LABELS } from '@/tarn/files/kinds'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { FileContent } from '@/tarn/methods/textFile'
import { afterPaint } from '@/ui/activity/afterPaint'
import { ScrollView } from '@/ui/lists/ScrollView'
import { CodeHeaderTitle, HeaderBlur, HeaderButton, HeaderButtons } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useWrapPreference } from '@/ui/navigation/wrapPreference'
import { AppText } from '@/ui/text/AppText'
import { AsWritten } from '@/ui/text/Text'
import { inMiddle, space, useColors, widths, withAlpha } from '@/ui/theme/theme'
import { type CodeRow, CodeView } from './CodeView'
import { PlacedText } from './PlacedText'
import { CsvFilePreview } from './previews/CsvFilePreview'
import { FileNotice } from './previews/FileNotice'
import { FilePreview } from './previews/FilePreview'
import { HtmlFilePreview } from './previews/HtmlFilePreview'
import { PreviewLoader } from './previews/PreviewLoader'
import { useOpenInSystem } from './previews/useOpenInSystem'
import { splitPath } from './splitPath'
import { placeOfText } from './textPlace'
import { useHighlighted } from './useHighlighted'

interface FileScreenProps {
  file: MediaFile
  /** Opens there, on the source. */
  line?: number
}

/** The last choice holds for every file opened after it, until the app ends. */
let prefersPreview = true

type PreviewedText = 'html' | 'csv' | 'markdown'

const isPreviewed = (kind: FileKind): kind is PreviewedText =>
  kind === 'html' || kind === 'csv' || kind === 'markdown'

const isText = (kind: FileKind) => fileViewer(kind) === 'code'

export function FileScreen({ file, line }: FileScreenProps) {
  const t = useT()
  const { sheet } = useColors()
  const top = use(HeaderHeightContext) ?? 0
  const namedKind = fileKind(file.name, file.mimeType)
  const { ref, name: fileName } = file
  const question = isText(namedKind) ? { ref, name: fileName } : null
  const reading = useFileText('project.file', question, ({ text }) => text)
  const { data: content, error, refresh: retry } = reading
  const [wrap, toggleWrap] = useWrapPreference()
  const [preview, setPreview] = useState(prefersPreview && !line)
  const { open, opening } = useOpenInSystem(file)
  const path = content?.path ?? ('path' in file.ref ? (file.ref.named ?? file.ref.path) : file.name)
  // Only the computer can tell that a file is no text, whatever its name says.
  const kind = content?.kind === 'file' ? 'file' : namedKind
  const previewed = isText(kind) ? previewedText(kind, path) : undefined
  const isPreviewing = previewed !== undefined && preview
  const edition = useEdition(content)
  // A newer text takes the place of the last one under the reader's eyes.
  const { lines, isWhole } = useLines(content?.text, line !== undefined || edition > 0)
  const { name, dir } = splitPath(path)
  const count = lines && isWhole && !content?.truncated ? `\u00a0 ${t('{n} lines', { n: lines.length })}` : ''

  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={name}>
              {isText(kind) ? dir || '/' : t(KIND_LABELS[kind])}
              {isText(kind) && count && <AsWritten>{count}</AsWritten>}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <LeaveButton onPress={leaveScreen} />,
          headerRight: () => (
            <HeaderButtons>
              {/* How a text reads can only be shown once it is there. */}
              {previewed && (content || previewed !== 'markdown') && (
                <HeaderButton
                  icon={isPreviewing ? 'source' : 'preview'}
                  label={isPreviewing ? t('Show source') : t('Show preview')}
                  onPress={() => {
                    prefersPreview = !isPreviewing
                    setPreview(prefersPreview)
                  }}
                />
              )}
              {lines && isText(kind) && !isPreviewing && (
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
      {!isText(kind) ? (
        <OpenedAnew>
          <FilePreview file={file} kind={kind} />
        </OpenedAnew>
      ) : isPreviewing ? (
        <TextPreview file={file} as={previewed} {...{ content, edition, error, retry }} />
      ) : content && lines ? (
        <Source content={content} lines={lines} wrap={wrap} path={path} line={line} />
      ) : error ? (
        <FileNotice message={error} onRetry={retry} />
      ) : (
        <PreviewLoader />
      )}
      <HeaderBlur color={sheet} />
      <NewerPill of={reading} top={top} />
    </View>
  )
}

/** As many as a phone has room for: each further line would hold up the first. */
const FIRST_LINES = 40
/** Lines may be long. */
const FIRST_CHARACTERS = 8000

/** The first lines at once; the rest, which may be tens of thousands, when those are on the display. */
function useLines(text: string | undefined, needsAll: boolean) {
  const [whole, setWhole] = useState<string>()
  const isWhole = needsAll || text === undefined || text.length <= FIRST_CHARACTERS || whole === text
  useEffect(() => (isWhole ? undefined : afterPaint(() => setWhole(text))), [isWhole, text])
  const lines = useMemo(
    () => (isWhole ? text?.split('\n') : text.slice(0, FIRST_CHARACTERS).split('\n', FIRST_LINES)),
    [isWhole, text],
  )
  return { lines, isWhole }
}

function previewedText(kind: FileKind, path: string): PreviewedText | undefined {
  return [kind, fileKind(path)].find(isPreviewed)
}

interface TextPreviewProps {
  file: MediaFile
  as: PreviewedText
  content: FileContent | null
  /** What the computer makes of the file is made anew with each. */
  edition: number
  error: string | null
  retry: () => void
}

function TextPreview({ file, as, content, edition, error, retry }: TextPreviewProps) {
  const top = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  if (as === 'html') return <HtmlFilePreview key={edition} file={file} inlineHtml={content?.text} top={top} />
  if (as === 'csv') {
    const { text, truncated = false } = content ?? {}
    return (
      <CsvFilePreview
        key={truncated ? edition : 0}
        file={file}
        inlineText={text}
        {...{ truncated, error, retry, top, bottom }}
      />
    )
  }
  if (!content) return error ? <FileNotice message={error} onRetry={retry} /> : <PreviewLoader />
  return (
    <ScrollView
      contentContainerStyle={{
        ...inMiddle(widths.chat),
        paddingTop: top + space.lg,
        paddingHorizontal: 20,
        paddingBottom: 40,
      }}
    >
      <PlacedText place={placeOfText(content.ref ?? file.ref)}>
        <Markdown text={content.text} />
      </PlacedText>
      {content.truncated && <RestIsMissing />}
    </ScrollView>
  )
}

/** 0 until there is another content than the first. */
function useEdition(content: FileContent | null): number {
  const [shown, setShown] = useState({ content, edition: 0 })
  if (content !== shown.content)
    setShown({ content, edition: shown.edition + Number(shown.content !== null) })
  return shown.edition
}

interface SourceProps {
  content: FileContent
  lines: readonly string[]
  wrap: boolean
  path: string
  line?: number
}

function Source({ content, lines, wrap, path, line }: SourceProps) {
  const { accent } = useColors()
  const colored = useHighlighted(content.text, path)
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
      runs={colored}
      wrap={wrap}
      resetKey={path}
      // A line that is too far down to be here is looked for where the text ends, and says so.
      focusLine={line && content.truncated ? Math.min(line, lines.length) : line}
      footer={
        content.truncated ? (
          <View style={{ paddingHorizontal: 20 }}>
            <RestIsMissing />
          </View>
        ) : undefined
      }
    />
  )
}

/** Without it, the part that is there would be taken for the whole. */
function RestIsMissing() {
  return (
    <AppText tone="muted" style={{ paddingTop: space.lg }}>
      {useT()('The rest of this file is too long to show here.')}
    </AppText>
  )
}
