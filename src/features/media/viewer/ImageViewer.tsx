// Pictures on the whole screen, one beside the other, and all that can be done with them.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useEffect, useMemo, useRef, useState } from 'react'
import { Keyboard, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useConnection } from '@/features/connection/useConnection'
import { keptText } from '@/features/sessions/keptFields'
import { useBackButton } from '@/features/shell/useBackButton'
import { type TextKey, useT } from '@/i18n'
import { StatusBar } from '@/platform/systemBars'
import { Brush } from '@/tarn/media/edits/brush'
import type { ImageEditAction } from '@/tarn/media/edits/imageEdit'
import { addStroke, NO_STROKES } from '@/tarn/media/edits/maskStrokes'
import { tell } from '@/ui/dialogs/dialogQueue'
import { List, type ListHandle } from '@/ui/lists/List'
import { fromHere } from '@/ui/navigation/fromHere'
import { CodeHeaderTitle } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { usePageEscape } from '@/ui/navigation/usePageEscape'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { isLandscape } from '@/ui/windowShape'
import { OpenedAnew } from '../OpenedAnew'
import { viewedImages } from '../openFile'
import { openInSystem, shareSource } from '../openInSystem'
import { useMediaClient } from '../useMediaClient'
import { getViewerMeta, getViewerVersions } from '../viewerMeta'
import { ImageEditSheet } from './ImageEditSheet'
import { MaskCanvas } from './MaskCanvas'
import { FIRST_BRUSH, MaskTools } from './MaskTools'
import { PaintedMask } from './PaintedMask'
import { fitted, keptClear, SIDE_PANEL, type Size } from './placement'
import { useClearRoom } from './useClearRoom'
import { useEditMaker, usePictureEdits } from './useImageEditing'
import { usePreviewSource } from './usePreviewSource'
import { VersionStrip } from './VersionStrip'
import { ViewerPage } from './ViewerPage'
import { ViewerPanel } from './ViewerPanel'
import { useToast, ViewerToast } from './ViewerToast'
import { knownVersions, originOf, type ViewedPicture, withResults } from './versions'

export function ViewerRoute() {
  const t = useT()
  const [{ pictures, first }] = useState(openedPictures)
  if (pictures.length > 0)
    return (
      <OpenedAnew>
        <ImageViewer pictures={pictures} first={first} />
      </OpenedAnew>
    )
  return (
    <View style={styles.gone}>
      <Stack.Screen options={{ headerTitle: '', headerLeft: Leave }} />
      <AppText style={styles.words}>{t('This picture is no longer open.')}</AppText>
    </View>
  )
}

function openedPictures() {
  const { files, index } = viewedImages()
  return {
    pictures: files.map(
      (file): ViewedPicture => ({ file, meta: getViewerMeta(file.id) ?? { fileId: file.id } }),
    ),
    first: Math.max(0, Math.min(index, files.length - 1)),
  }
}

const Leave = () => <LeaveButton light onPress={leaveScreen} />

interface ImageViewerProps {
  pictures: readonly ViewedPicture[]
  first: number
}

function ImageViewer({ pictures, first }: ImageViewerProps) {
  const [stage, setStage] = useState<Size>(useWindowDimensions())
  const [index, setIndex] = useState(first)
  const [bare, setBare] = useState(false)
  const [panel, setPanel] = useState(0)
  /** A version that is no page of its own, or is about to be reached. */
  const [chosen, setChosen] = useState('')
  const [sizes, setSizes] = useState<ReadonlyMap<string, Size>>(new Map())
  const pager = useRef<ListHandle<ViewedPicture>>(null)
  const mask = useMask()
  const { toast, say } = useToast()
  const { leaves, leaveSoon } = useLeaveSoon()

  const page = pictures[index] as ViewedPicture
  const known = knownVersions(page, pictures, getViewerVersions())
  const origin = originOf(known)
  const edits = usePictureEdits(origin)
  const wish = useMemo(() => keptText(`picture:${origin}`), [origin])
  const versions = withResults(known, edits.results, useMediaClient())
  const shown = versions.find(({ file }) => file.id === chosen) ?? page
  const isPage = pictures.includes(shown)
  const handOn = useHandOn(shown, say)
  const makeEdit = useEditMaker()
  const isStillShown = useStableCallback((picture: ViewedPicture) => picture.file.id === shown.file.id)
  const edit = (action: ImageEditAction) => {
    const { history } = mask
    const { strokes } = history
    const goOn = fromHere()
    const order = { picture: shown, size: sizes.get(shown.file.id) ?? stage, action, strokes }
    const made = makeEdit(order, {
      onStarted() {
        mask.forget(history)
        say('Started editing')
      },
      onSentToChat() {
        mask.forget(history)
        say('Sent to chat')
        if (isStillShown(shown)) goOn(leaveSoon)
      },
    })
    const run = async () => {
      const result = await made.run()
      if (action.kind === 'prompt') wish.takeSent(action.prompt)
      return result
    }
    edits.start({ ...made, run })
  }

  const select = (version: ViewedPicture) => {
    mask.end()
    edits.forgetProblem()
    const at = pictures.indexOf(version)
    setChosen(at < 0 ? version.file.id : '')
    if (at < 0 || at === index) return
    if (pager.current) pager.current.scrollToIndex({ index: at, animated: true })
    else setIndex(at)
  }
  const news = versions.find(({ meta }) => edits.news !== null && meta.jobId === edits.news)
  const showNews = useStableCallback((result: ViewedPicture) => {
    edits.noteSeen()
    select(result)
  })
  useEffect(() => {
    if (news) showNews(news)
  }, [news, showNews])

  const escapes = usePageEscape(() => (mask.isPainting ? mask.stop() : leaveScreen()))
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const insets = useSafeAreaInsets()
  const isBeside = isLandscape(stage)
  const clear = bare
    ? { top: 0, bottom: stage.height, left: 0, right: stage.width }
    : {
        top: headerHeight,
        bottom: stage.height - (isBeside ? 0 : panel),
        left: insets.left,
        right: stage.width - insets.right - (isBeside ? SIDE_PANEL : 0),
      }
  const room = useClearRoom(clear, !mask.isPainting)
  const size = sizes.get(shown.file.id)

  const drawPage = (picture: ViewedPicture) => (
    <ViewerPage
      key={picture.file.id}
      picture={picture}
      page={stage}
      room={room}
      size={sizes.get(picture.file.id)}
      onSize={(id, now) => setSizes(before => new Map(before).set(id, now))}
      disabled={mask.isPainting}
      onToggleChrome={() => setBare(!bare)}
      onSwipeDownClose={leaveScreen}
    >
      {picture === shown && size && (
        <PaintedMask strokes={mask.history.strokes} brush={mask.brush} ratio={size.height / size.width} />
      )}
    </ViewerPage>
  )
  return (
    <View
      {...escapes}
      style={styles.stage}
      onLayout={({ nativeEvent: { layout } }) => setStage({ width: layout.width, height: layout.height })}
    >
      <Stack.Screen
        options={{
          headerShown: !bare,
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle light name={shown.file.name}>
              {isPage && pictures.length > 1 && `${index + 1} / ${pictures.length}`}
            </CodeHeaderTitle>
          ),
          headerLeft: Leave,
        }}
      />
      <StatusBar style="light" hidden={bare} animated />
      {isPage ? (
        <List
          // Pages of another width begin elsewhere: a turned phone starts anew at the same picture.
          key={stage.width}
          ref={pager}
          style={{ flex: 1 }}
          data={pictures}
          keyExtractor={({ file }) => file.id}
          horizontal
          pagingEnabled
          scrollEnabled={!mask.isPainting}
          showsHorizontalScrollIndicator={false}
          initialScrollIndex={index}
          initialNumToRender={1}
          windowSize={3}
          getItemLayout={(_, at) => ({ length: stage.width, offset: stage.width * at, index: at })}
          scrollEventThrottle={32}
          onScroll={({ nativeEvent }) => {
            const at = Math.round(nativeEvent.contentOffset.x / stage.width)
            if (at === index || !pictures[at]) return
            setIndex(at)
            mask.end()
          }}
          renderItem={({ item }) => drawPage(item)}
        />
      ) : (
        drawPage(shown)
      )}
      {mask.isPainting && size && (
        <MaskCanvas
          stage={stage}
          shown={keptClear(fitted(size, stage), clear)}
          size={mask.size}
          brush={mask.brush}
          onStroke={stroke => mask.setHistory(history => addStroke(history, stroke))}
        />
      )}
      {mask.isPainting ? (
        <MaskTools
          isReady={size !== undefined}
          size={mask.size}
          onSize={mask.setSize}
          history={mask.history}
          onChangeHistory={mask.setHistory}
          onDone={mask.stop}
          isBeside={isBeside}
          onHeight={setPanel}
        />
      ) : (
        !bare && (
          <ViewerPanel isBeside={isBeside} onHeight={setPanel}>
            {versions.length > 1 && <VersionStrip versions={versions} shown={shown} onSelect={select} />}
            <ImageEditSheet
              strokes={mask.history.strokes.length}
              busy={edits.isRunning || leaves}
              problem={edits.problem}
              onEdit={edit}
              onRetry={edits.retry}
              onPaint={() => {
                Keyboard.dismiss()
                edits.forgetProblem()
                mask.start()
              }}
              onSave={handOn.save}
              onShare={handOn.share}
              draft={wish}
            />
          </ViewerPanel>
        )
      )}
      <ViewerToast toast={toast} />
    </View>
  )
}

/** What was painted over the picture on the screen; the brush stays what it was from one mask to the next. */
function useMask() {
  const [isPainting, setPainting] = useState(false)
  const [history, setHistory] = useState(NO_STROKES)
  const [size, setSize] = useState(FIRST_BRUSH)
  const [brush] = useState(() => new Brush())
  const stop = () => setPainting(false)
  useBackButton(isPainting, stop)
  return {
    isPainting,
    history,
    setHistory,
    size,
    setSize,
    brush,
    start: () => setPainting(true),
    stop,
    end() {
      setPainting(false)
      setHistory(NO_STROKES)
    },
    /** What was painted since stays. */
    forget: (sent: typeof history) => setHistory(now => (now === sent ? NO_STROKES : now)),
  }
}

/** On phones both open the share sheet, from which a picture is saved as well. */
function useHandOn(picture: ViewedPicture, say: (text: TextKey) => void) {
  const t = useT()
  const { command } = useConnection()
  const preview = usePreviewSource(picture)
  const { run } = useOneAtATime()
  const { file } = picture
  const handOn = (failed: TextKey, saves: boolean) =>
    void run(
      () => tell(t(failed), t("Couldn't open the file")),
      async () => {
        const isDone = await (preview
          ? shareSource(preview, file, saves)
          : openInSystem(command, file, saves))
        if (isDone && saves) say('Saved')
      },
    )
  return {
    save: () => handOn("Couldn't save the image", true),
    share: () => handOn("Couldn't share the image", false),
  }
}

const READING_MS = 800

/** After a word that the user should have seen. */
function useLeaveSoon() {
  const [leaves, setLeaves] = useState(false)
  const leaveSoon = () => {
    const goOn = fromHere()
    setLeaves(true)
    setTimeout(() => {
      setLeaves(false)
      goOn(leaveScreen)
    }, READING_MS)
  }
  return { leaves, leaveSoon }
}

const styles = StyleSheet.create({
  stage: { flex: 1, backgroundColor: VIEWER_COLORS.background },
  gone: {
    flex: 1,
    justifyContent: 'center',
    padding: space.xxl,
    backgroundColor: VIEWER_COLORS.background,
  },
  words: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
