// Every file that is no text: pictures, films, pages, documents, and the others with a way to another app.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useConnected } from '@/features/connection/useConnection'
import { RemotePlayer } from '@/features/media/InlineVideoCard'
import { openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { useMediaSource } from '@/features/media/useMediaSource'
import { useT } from '@/i18n'
import { type FileKind, fileKind } from '@/tarn/files/kinds'
import { isOnDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { PICTURE_BUTTON } from '@/ui/pictureButton'
import { DocumentView } from '../DocumentView'
import { LocalDocPreviewView } from '../documents/LocalDocPreviewView'
import { FileSummary } from './FileSummary'
import { HtmlFilePreview } from './HtmlFilePreview'
import { PreviewLoader } from './PreviewLoader'
import { useOpenInSystem } from './useOpenInSystem'

interface PreviewProps {
  file: MediaFile
  kind: FileKind
}

type Preview = (props: PreviewProps) => React.ReactNode

const BY_KIND: Partial<Record<FileKind, Preview>> = {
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

/** `kind` is what the file proved to be: one that is no text may have the name of one. */
export function FilePreview({ file, kind }: PreviewProps) {
  const named = /\.xlsm$/i.test(file.name) ? 'excel' : fileKind(file.name)
  const Shown = BY_KIND[kind] ?? BY_KIND[named] ?? FileSummary
  return <Shown file={file} kind={kind} />
}

function useRoom() {
  return { top: use(HeaderHeightContext) ?? 0, bottom: useSafeAreaInsets().bottom }
}

function PagePreview({ file }: PreviewProps) {
  return <HtmlFilePreview file={file} top={useRoom().top} />
}

function PdfFilePreview({ file, kind }: PreviewProps) {
  const { top } = useRoom()
  const question = isOnDisk(file.ref) ? { ref: file.ref } : null
  const { data, error, loading, retry } = useMediaCommand('media.localPdfViewer', question)
  if (loading) return <PreviewLoader />
  if (!data) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  return <DocumentView page={{ uri: data.uri }} title={file.name} top={top} enableScripts />
}

function StructuredDocPreview({ file, kind }: PreviewProps) {
  const room = useRoom()
  const question = isOnDisk(file.ref) ? { ref: file.ref } : null
  const { data, error, loading, retry } = useMediaCommand('media.localDocPreview', question)
  if (loading) return <PreviewLoader />
  if (!data) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  return <LocalDocPreviewView doc={data} {...room} />
}

function useSource({ ref }: MediaFile, asFile = false) {
  const connected = useConnected()
  const [reload, setReload] = useState(0)
  const { source, error } = useMediaSource(ref, reload, asFile)
  return { source, error: connected ? error : null, retry: () => setReload(reload + 1) }
}

function ImagePreview({ file, kind }: PreviewProps) {
  const t = useT()
  const { top, bottom } = useRoom()
  const { source, error, retry } = useSource(file, true)
  if (error !== null)
    return <FileSummary file={file} kind={kind} note={t("Couldn't load this image")} onRetry={retry} />
  if (!source) return <PreviewLoader />
  return (
    <Pressable
      {...PICTURE_BUTTON}
      aria-label={t('View full screen')}
      onPress={() => openImages([file], 0)}
      style={{ flex: 1, paddingTop: top, paddingBottom: bottom }}
    >
      <RemoteImage mediaRef={file.ref} label={file.name} resizeMode="contain" style={{ flex: 1 }} />
    </Pressable>
  )
}

function MediaPreview({ file, kind }: PreviewProps) {
  const { top, bottom } = useRoom()
  const { open } = useOpenInSystem(file)
  const { source, error, retry } = useSource(file)
  if (error !== null) return <FileSummary file={file} kind={kind} note={error} onRetry={retry} />
  if (!source) return <PreviewLoader />
  return (
    <View style={{ flex: 1, justifyContent: 'center', paddingTop: top, paddingBottom: bottom + 12 }}>
      <RemotePlayer file={file} audio={kind === 'audio'} onOpenInSystem={open} />
    </View>
  )
}
