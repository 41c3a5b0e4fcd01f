// Shows a file that isn't text. Files without a preview can only be opened in another app.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { RemoteMediaPlayer } from '@/features/media/InlineVideoCard'
import { openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { useMediaSource } from '@/features/media/useMediaSource'
import { useT } from '@/i18n'
import { type FileKind, fileKind } from '@/tarn/files/fileKind'
import { isOnComputerDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { IMAGE_BUTTON_ROLE } from '@/ui/imageButtonRole'
import { DocumentView } from '../DocumentView'
import { LocalDocPreviewView } from '../documents/LocalDocPreviewView'
import { FileSummary } from './FileSummary'
import { HtmlFilePreview } from './HtmlFilePreview'
import { PreviewLoader } from './PreviewLoader'
import { useOpenInSystem } from './useOpenInSystem'

interface FilePreviewProps {
  file: MediaFile
  kind: FileKind
}

type Preview = (props: FilePreviewProps) => React.ReactNode

/**
 * A kind without an entry gives undefined, which lets `FilePreview` go on to the next lookup. The
 * functions are declared further down, which works because function declarations are hoisted.
 */
const PREVIEWS_BY_KIND: Partial<Record<FileKind, Preview>> = {
  html: PagePreview,
  pdf: PdfFilePreview,
  word: StructuredDocPreview,
  excel: StructuredDocPreview,
  powerpoint: StructuredDocPreview,
  csv: StructuredDocPreview,
  image: ImagePreview,
  video: MediaPreview,
  audio: MediaPreview,
}

/**
 * `kind` is "file" if the type is unknown, or if the name suggests text but the content isn't text. The file name then
 * selects the preview.
 */
export function FilePreview({ file, kind }: FilePreviewProps) {
  // The extension is tested first, in either case, so "Budget.XLSM" gets the spreadsheet preview
  // whatever `fileKind` returns for it.
  const kindByName = /\.xlsm$/i.test(file.name) ? 'excel' : fileKind(file.name)
  // The given kind wins over the name. With kind "file", which has no entry, a name that
  // `fileKind` takes for "pdf" selects `PdfFilePreview`. If both lookups fail, `FileSummary` is
  // used, which accepts the same two props.
  const PreviewComponent = PREVIEWS_BY_KIND[kind] ?? PREVIEWS_BY_KIND[kindByName] ?? FileSummary
  return <PreviewComponent file={file} kind={kind} />
}

/**
 * Without a header around the screen the context has no value, so `top` falls back to 0.
 */
function usePreviewInsets() {
  return { top: use(HeaderHeightContext) ?? 0, bottom: useSafeAreaInsets().bottom }
}

/**
 * Passes no text, so `HtmlFilePreview` shows either the computer's page or the summary. `bottom`
 * is left out because only the notice below a cut-off text uses it.
 */
function PagePreview({ file }: FilePreviewProps) {
  return <HtmlFilePreview file={file} top={usePreviewInsets().top} />
}

/**
 * The computer answers with the address of a viewer page, not with the PDF itself. `retry` goes to
 * both the summary and the page, so a failure of the command and a failure while the page loads
 * can both be followed by a new request.
 */
function PdfFilePreview({ file, kind }: FilePreviewProps) {
  const { top } = usePreviewInsets()
  const params = isOnComputerDisk(file.ref) ? { ref: file.ref } : null
  const { data, error, loading, retry } = useMediaCommand('media.localPdfViewer', params)
  // Must come before the check of `data`. Otherwise a first request that is still under way would
  // show the summary as if it had failed.
  if (loading) return <PreviewLoader />
  if (!data) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  return <DocumentView page={{ uri: data.uri }} title={file.name} top={top} enableScripts onRetry={retry} />
}

/**
 * Serves four kinds with one command, because the answer is a document that `LocalDocPreviewView`
 * can draw whichever kind it came from.
 */
function StructuredDocPreview({ file, kind }: FilePreviewProps) {
  const insets = usePreviewInsets()
  const params = isOnComputerDisk(file.ref) ? { ref: file.ref } : null
  const { data, error, loading, retry } = useMediaCommand('media.localDocPreview', params)
  if (loading) return <PreviewLoader />
  if (!data) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  return <LocalDocPreviewView doc={data} {...insets} />
}

/**
 * Raising `reloadCount` changes an argument of `useMediaSource`, which is how `retry` asks for the
 * source again.
 */
function useReloadableSource({ ref }: MediaFile, asLocalCopy = false) {
  const connected = useIsComputerConnected()
  const [reloadCount, setReloadCount] = useState(0)
  const { source, error } = useMediaSource(ref, reloadCount, asLocalCopy)
  // While the computer is disconnected the error is withheld, so callers without a source show the
  // loader and not a failure. With a connection, an error that is still there appears.
  return { source, error: connected ? error : null, retry: () => setReloadCount(reloadCount + 1) }
}

/**
 * `source` only decides what is shown: the loader or the picture. `RemoteImage` gets the file's
 * ref and not the source. The error's own text is replaced by a general sentence.
 */
function ImagePreview({ file, kind }: FilePreviewProps) {
  const t = useT()
  const { top, bottom } = usePreviewInsets()
  const { source, error, retry } = useReloadableSource(file, true)
  if (error !== null)
    return <FileSummary file={file} kind={kind} note={t("Couldn't load this image")} onRetry={retry} />
  if (!source) return <PreviewLoader />
  return (
    <Pressable
      {...IMAGE_BUTTON_ROLE}
      aria-label={t('View full screen')}
      onPress={() => openImages([file], 0)}
      style={{ flex: 1, paddingTop: top, paddingBottom: bottom }}
    >
      <RemoteImage mediaRef={file.ref} label={file.name} resizeMode="contain" style={{ flex: 1 }} />
    </Pressable>
  )
}

/**
 * Unlike `ImagePreview`, this doesn't return to the summary once a source was found.
 */
function MediaPreview({ file, kind }: FilePreviewProps) {
  const { top, bottom } = usePreviewInsets()
  const { open } = useOpenInSystem(file)
  const { source, error, retry } = useReloadableSource(file)
  // The player stays once it has appeared, because its "Try again" also loads the source again.
  const [wasFound, setWasFound] = useState(false)
  // Setting state while rendering makes React render again at once, before anything is shown. The
  // check of `wasFound` is needed to prevent an endless loop.
  if (source && !wasFound) setWasFound(true)
  // Example: the source is found, then a reload clears it and fails. `wasFound` is still true, so
  // both early returns are skipped and the player stays mounted.
  if (!wasFound && error !== null) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  if (!wasFound && !source) return <PreviewLoader />
  return (
    <View style={{ flex: 1, justifyContent: 'center', paddingTop: top, paddingBottom: bottom + 12 }}>
      <RemoteMediaPlayer file={file} audio={kind === 'audio'} onOpenInSystem={open} />
    </View>
  )
}
