// The full-screen viewer for images. The user can swipe between them, and edit, save and share them.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useEffect, useMemo, useRef, useState } from 'react'
import { Keyboard, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useConnection } from '@/features/connection/useConnection'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { useBackButtonHandler } from '@/features/shell/useBackButtonHandler'
import { type TextKey, useT } from '@/i18n'
import { StatusBar } from '@/platform/systemBars'
import type { ImageEditAction } from '@/tarn/media/edits/editPrompts'
import { MaskBrush } from '@/tarn/media/edits/maskBrush'
import { addStroke, EMPTY_MASK_HISTORY } from '@/tarn/media/edits/maskStrokes'
import { tell } from '@/ui/dialogs/dialogQueue'
import { List, type ListHandle } from '@/ui/lists/List'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation, trackStillHere } from '@/ui/navigation/navigateIfStillOnPage'
import { usePageEscapeKeyProps } from '@/ui/navigation/usePageEscapeKeyProps'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { isLandscape } from '@/ui/windowShape'
import { viewedImages } from '../openFile'
import { openInSystem, shareSource } from '../openInSystem'
import { ReloadMediaOnMount } from '../ReloadMediaOnMount'
import { useMediaClient } from '../useMediaClient'
import { getViewerMeta, getViewerVersions, type ViewerMeta } from '../viewedImageMetadata'
import { ImageEditSheet } from './ImageEditSheet'
import { DEFAULT_BRUSH_SIZE_RATIO, ImageMaskTools } from './ImageMaskTools'
import { ImageVersionPicker } from './ImageVersionPicker'
import { ImageViewerPage } from './ImageViewerPage'
import { ImageViewerPanel } from './ImageViewerPanel'
import { ImageViewerToast, useImageViewerToast } from './ImageViewerToast'
import { fitInside, moveIntoVisibleArea, type Size, VIEWER_SIDE_PANEL_WIDTH } from './imagePlacement'
import { MaskCanvas } from './MaskCanvas'
import { PaintedMask } from './PaintedMask'
import {
  addResults,
  findProvidedVersions,
  originalPictureId,
  type PictureInViewer,
  uniquePictureId,
} from './pictureVersions'
import { useCreateImageEdit, useImageEdits } from './useImageEdits'
import { usePreviewSource } from './usePreviewSource'
import { useVisibleArea } from './useVisibleArea'

export function ViewerRoute() {
  const t = useT()
  // Passes the function itself, so it runs at the first render and later renders keep that result.
  const [initialPictures] = useState(getInitialPictures)
  // `ImageViewer` reads a current page without a check, so it must not be mounted with an empty
  // list.
  if (initialPictures.pictures.length > 0)
    return (
      <ReloadMediaOnMount>
        <ImageViewer {...initialPictures} />
      </ReloadMediaOnMount>
    )
  return (
    <View style={styles.emptyPage}>
      <Stack.Screen options={{ headerTitle: '', headerLeft: ViewerLeaveButton }} />
      <AppText style={styles.emptyPageText}>{t('This picture is no longer open.')}</AppText>
    </View>
  )
}

/** Read only once, because the data is replaced when another viewer opens on top of this one. */
function getInitialPictures(): ImageViewerProps {
  // The index is limited to the existing files: with 3 files, 5 becomes 2. Without files, the
  // inner limit is -1 and the result is 0. A file without stored metadata gets one that holds just
  // its id.
  const { files, index } = viewedImages()
  return {
    pictures: files.map(
      (file): PictureInViewer => ({ file, meta: getViewerMeta(file.id) ?? { fileId: file.id } }),
    ),
    initialIndex: Math.max(0, Math.min(index, files.length - 1)),
    versionMetas: getViewerVersions(),
  }
}

const ViewerLeaveButton = () => <BackOrCloseButton light onPress={leaveScreen} />

interface ImageViewerProps {
  pictures: readonly PictureInViewer[]
  initialIndex: number
  /** The images that are versions of one picture. Empty if there are none. */
  versionMetas: readonly ViewerMeta[]
}

/**
 * `pictures` are the pages and stay fixed while the viewer is open. `versions` are the current
 * page's provided versions plus the results of edits, so a version needn't be a page. The picture
 * on display is therefore derived from two states: the page index, and the id of a selected
 * version that has no page.
 */
function ImageViewer({ pictures, initialIndex, versionMetas }: ImageViewerProps) {
  // The window size is a first estimate. `onLayout` replaces it with the real size of the viewer.
  const [viewerSize, setViewerSize] = useState<Size>(useWindowDimensions())
  const [index, setIndex] = useState(initialIndex)
  const [areControlsHidden, setControlsHidden] = useState(false)
  // Reported by whichever panel is shown, the edit controls or the mask tools. It counts only
  // while the panel is at the bottom.
  const [panelHeight, setPanelHeight] = useState(0)
  /** File id of the selected version if the user can't reach it by swiping. Otherwise empty. */
  const [selectedFileId, setSelectedFileId] = useState('')
  // Natural sizes by file id, filled in as images load. They are kept here and not in the pages,
  // because the mask, the edit request and the layout need them too.
  const [imageSizes, setImageSizes] = useState<ReadonlyMap<string, Size>>(new Map())
  // Null while a version without a page is shown, because the list isn't mounted then.
  const pager = useRef<ListHandle<PictureInViewer>>(null)
  const mask = useMask()
  const { toast, showToast } = useImageViewerToast()
  const { leaves, leaveSoon } = useLeaveSoon()

  // The cast relies on `index` being valid: it starts within limits, scrolling checks that the
  // page exists, and `select` sets it to a position found in the list.
  const currentPage = pictures[index] as PictureInViewer
  const providedVersions = findProvidedVersions(currentPage, pictures, versionMetas)
  // Edits and the prompt draft are tied to the original, so switching between versions of one
  // picture keeps both.
  const originId = originalPictureId(providedVersions)
  const edits = useImageEdits(originId)
  const promptDraft = useMemo(() => fieldDraft(`picture:${originId}`), [originId])
  const versions = addResults(providedVersions, edits.results, useMediaClient())
  const shownPicture = versions.find(({ file }) => file.id === selectedFileId) ?? currentPage
  // A new result of an edit isn't in `pictures`, so it is shown alone instead of in the list.
  const isPage = pictures.includes(shownPicture)
  const shareActions = useShareActions(shownPicture, showToast)
  const createEdit = useCreateImageEdit()
  // Compares with the picture shown at the time of the call. An edit finishes long after the
  // render that started it, so a plain closure would compare the old picture with itself.
  const isStillShown = useStableCallback(
    (picture: PictureInViewer) => picture.file.id === shownPicture.file.id,
  )
  // Records the picture, size and strokes at the time of the press, so that later swiping or
  // painting doesn't change what is sent.
  const edit = (action: ImageEditAction) => {
    // This exact object is passed to `clearSent` later, which recognizes an unchanged mask by
    // identity.
    const { history } = mask
    const { strokes } = history
    // Both trackers are taken before any waiting, so they refer to the screen on which the user
    // pressed the button.
    const ifStillHere = guardNavigation()
    const isStillHere = trackStillHere()
    // Until the image has reported its natural size, the viewer's size stands in for it.
    const requestedEdit = {
      picture: shownPicture,
      size: imageSizes.get(shownPicture.file.id) ?? viewerSize,
      action,
      strokes,
    }
    const newEdit = createEdit(requestedEdit, {
      onStarted() {
        mask.clearSent(history)
        showToast('Started editing')
      },
      // The viewer closes only if the edited picture is still the one shown. Otherwise the user
      // has moved on and just gets the toast.
      onSentToChat() {
        mask.clearSent(history)
        showToast('Sent to chat')
        if (isStillShown(shownPicture)) ifStillHere(leaveSoon)
      },
      isEditShown: () => isStillHere() && isStillShown(shownPicture),
    })
    // The draft is removed after the run has succeeded. If it rejects, that step is skipped and
    // the typed prompt remains.
    const run = async () => {
      const result = await newEdit.run()
      if (action.kind === 'prompt') promptDraft.removeSent(action.prompt)
      return result
    }
    // `run` comes after the spread, so that the wrapper replaces the edit's own function.
    edits.start({ ...newEdit, run })
  }

  // Strokes and the problem belong to the picture that is being left, so both are cleared first.
  const select = (version: PictureInViewer) => {
    mask.clear()
    edits.clearProblem()
    // With pages A and B and a new result C, selecting C gives -1, so its id is stored and it is
    // shown alone. Selecting A afterwards clears the id, which brings the list back.
    const pageIndex = pictures.indexOf(version)
    setSelectedFileId(pageIndex < 0 ? version.file.id : '')
    // Nothing to scroll: either the version has no page, or clearing the id above already returns
    // to the right page.
    if (pageIndex < 0 || pageIndex === index) return
    // With a mounted list, scrolling updates `index` through `onScroll`. Without one, `index` is
    // set directly, and the list then mounts at that page.
    if (pager.current) pager.current.scrollToIndex({ index: pageIndex, animated: true })
    else setIndex(pageIndex)
  }
  // Stays undefined until the finished result is among the versions, so the effect below waits for
  // it.
  const newResult = versions.find(
    ({ meta }) => edits.unseenResultId !== null && meta.jobId === edits.unseenResultId,
  )
  // Marks the result as seen before selecting it. Otherwise it would remain the new result, and a
  // later render could pull the user back to it.
  const showResult = useStableCallback((result: PictureInViewer) => {
    edits.markResultSeen()
    select(result)
  })
  useEffect(() => {
    if (newResult) showResult(newResult)
  }, [newResult, showResult])

  // While painting, Escape ends the painting and leaves the viewer open. The next press closes it.
  const escapeProps = usePageEscapeKeyProps(() => (mask.isPainting ? mask.stop() : leaveScreen()))
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const insets = useSafeAreaInsets()
  const isPanelAtSide = isLandscape(viewerSize)
  // In a viewer 800 high with a header of 90 and a bottom panel of 250, the free area runs from 90
  // to 550. A side panel takes its width from the right instead. With hidden controls, the image
  // may use the whole viewer, including the insets.
  const visibleArea = areControlsHidden
    ? { top: 0, bottom: viewerSize.height, left: 0, right: viewerSize.width }
    : {
        top: headerHeight,
        bottom: viewerSize.height - (isPanelAtSide ? 0 : panelHeight),
        left: insets.left,
        right: viewerSize.width - insets.right - (isPanelAtSide ? VIEWER_SIDE_PANEL_WIDTH : 0),
      }
  const animatedArea = useVisibleArea(visibleArea, !mask.isPainting)
  // Undefined until the image has loaded. Neither the canvas nor the painted mask is rendered
  // before that, because both need the image's proportions.
  const size = imageSizes.get(shownPicture.file.id)

  // Used for list pages and for a version shown alone. Strokes are drawn on the shown picture
  // only, not on neighboring pages. Sizes are copied into a new map, because React would ignore a
  // change to the same object.
  const renderPage = (picture: PictureInViewer) => (
    <ImageViewerPage
      key={picture.file.id}
      picture={picture}
      viewerSize={viewerSize}
      visibleArea={animatedArea}
      size={imageSizes.get(picture.file.id)}
      onSize={(id, now) => setImageSizes(before => new Map(before).set(id, now))}
      disabled={mask.isPainting}
      onToggleChrome={() => setControlsHidden(!areControlsHidden)}
      onSwipeDownClose={leaveScreen}
    >
      {picture === shownPicture && size && (
        <PaintedMask strokes={mask.history.strokes} brush={mask.brush} ratio={size.height / size.width} />
      )}
    </ImageViewerPage>
  )
  return (
    <View
      {...escapeProps}
      style={styles.stage}
      onLayout={({ nativeEvent: { layout } }) =>
        setViewerSize({ width: layout.width, height: layout.height })
      }
    >
      <Stack.Screen
        options={{
          headerShown: !areControlsHidden,
          headerTitleAlign: 'center',
          // The page counter is left out for a single picture and for a version that isn't among
          // the pages.
          headerTitle: () => (
            <CodeHeaderTitle light name={shownPicture.file.name}>
              {isPage && pictures.length > 1 && `${index + 1} / ${pictures.length}`}
            </CodeHeaderTitle>
          ),
          headerLeft: ViewerLeaveButton,
        }}
      />
      <StatusBar style="light" hidden={areControlsHidden} animated />
      {isPage ? (
        <List
          // Create a new list when the width changes, for example after a rotation, because the position of each page
          // depends on the width.
          key={viewerSize.width}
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
          getItemLayout={(_, at) => ({ length: viewerSize.width, offset: viewerSize.width * at, index: at })}
          scrollEventThrottle={32}
          onScroll={({ nativeEvent: { contentOffset, layoutMeasurement } }) => {
            // While the phone is being rotated, the pages still have their old width, so the scroll position is
            // meaningless.
            if (Math.abs(layoutMeasurement.width - viewerSize.width) > 1) return
            // The page changes when more than half of it has been swiped: at a width of 400, an
            // offset of 190 gives 0 and 390 gives 1.
            const at = Math.round(contentOffset.x / viewerSize.width)
            // Scrolling past either end can round to a position without a picture, which must not
            // become the index.
            if (at === index || !pictures[at]) return
            setIndex(at)
            // The strokes were painted on the page that was just left and would otherwise appear
            // on this one.
            mask.clear()
          }}
          renderItem={({ item }) => renderPage(item)}
        />
      ) : (
        renderPage(shownPicture)
      )}
      {mask.isPainting && size && (
        <MaskCanvas
          viewerSize={viewerSize}
          pictureRect={moveIntoVisibleArea(fitInside(size, viewerSize), visibleArea)}
          brushSize={mask.size}
          brush={mask.brush}
          onStroke={stroke => mask.setHistory(history => addStroke(history, stroke))}
        />
      )}
      {mask.isPainting ? (
        <ImageMaskTools
          isReady={size !== undefined}
          brushSize={mask.size}
          onBrushSizeChange={mask.setSize}
          history={mask.history}
          onChangeHistory={mask.setHistory}
          onDone={mask.stop}
          isPanelAtSide={isPanelAtSide}
          onHeight={setPanelHeight}
        />
      ) : (
        !areControlsHidden && (
          <ImageViewerPanel isPanelAtSide={isPanelAtSide} onHeight={setPanelHeight}>
            {versions.length > 1 && (
              <ImageVersionPicker versions={versions} selectedVersion={shownPicture} onSelect={select} />
            )}
            <ImageEditSheet
              maskStrokeCount={mask.history.strokes.length}
              busy={edits.isRunning || leaves}
              // "Retry" repeats the failed edit, so offer it only at the version that was edited.
              problem={
                edits.problem?.versionId === uniquePictureId(shownPicture.file) ? edits.problem.text : null
              }
              onEdit={edit}
              onRetry={edits.retry}
              onPaint={() => {
                Keyboard.dismiss()
                // Removes the old problem, so that it doesn't reappear when painting ends and the
                // controls return.
                edits.clearProblem()
                mask.start()
              }}
              onSave={shareActions.save}
              onShare={shareActions.share}
              draft={promptDraft}
            />
          </ImageViewerPanel>
        )
      )}
      <ImageViewerToast toast={toast} />
    </View>
  )
}

/** The mask that the user paints on the current image. `size` is the brush size, which is kept for the next mask. */
function useMask() {
  const [isPainting, setPainting] = useState(false)
  const [history, setHistory] = useState(EMPTY_MASK_HISTORY)
  const [size, setSize] = useState(DEFAULT_BRUSH_SIZE_RATIO)
  // Created once and shared by the canvas and the painted mask, so both must receive this same
  // instance.
  const [brush] = useState(() => new MaskBrush())
  const stop = () => setPainting(false)
  // While painting, the back button ends the painting instead of leaving the viewer.
  useBackButtonHandler(isPainting, stop)
  return {
    isPainting,
    history,
    setHistory,
    size,
    setSize,
    brush,
    // Keeps the existing strokes, so the user can continue a mask after pressing Done.
    start: () => setPainting(true),
    stop,
    // Replaces the whole history, so undone strokes can't be restored either. It also ends
    // painting, unlike the Clear button of the mask tools.
    clear() {
      setPainting(false)
      setHistory(EMPTY_MASK_HISTORY)
    },
    /** Clears the mask that was sent with an edit, unless the user has changed the mask since then. */
    clearSent: (sentHistory: typeof history) =>
      setHistory(now => (now === sentHistory ? EMPTY_MASK_HISTORY : now)),
  }
}

/**
 * Returns the actions to save and to share an image. On phones, both open the share sheet, which can also save an
 * image.
 */
function useShareActions(picture: PictureInViewer, showToast: (text: TextKey) => void) {
  const t = useT()
  const { command } = useConnection()
  const preview = usePreviewSource(picture)
  // Saving and sharing use the same runner, so they count as one action rather than two
  // independent ones.
  const { run } = useOneAtATime()
  const { file } = picture
  const shareFile = (errorTitle: TextKey, prefersSaving: boolean) =>
    void run(
      () => tell(t(errorTitle), t("Couldn't open the file")),
      async () => {
        // Uses the preview if there is one. Otherwise the file is opened through the connection's
        // command.
        const isDone = await (preview
          ? shareSource(preview, file, prefersSaving)
          : openInSystem(command, file, prefersSaving))
        // A completed share gets no toast, and neither does a save that wasn't carried out.
        if (isDone && prefersSaving) showToast('Saved')
      },
    )
  return {
    save: () => shareFile("Couldn't save the image", true),
    share: () => shareFile("Couldn't share the image", false),
  }
}

const TOAST_READING_MS = 800

/** Closes the viewer after a delay, so that the user can read the toast. `leaves` is true during the delay. */
function useLeaveSoon() {
  const [leaves, setLeaves] = useState(false)
  const leaveSoon = () => {
    // Taken before the delay, so that the viewer isn't closed if the user has gone elsewhere in
    // the meantime.
    const ifStillHere = guardNavigation()
    setLeaves(true)
    setTimeout(() => {
      // Reset even if the viewer stays open, because the edit controls count as busy while this is
      // true.
      setLeaves(false)
      ifStillHere(leaveScreen)
    }, TOAST_READING_MS)
  }
  return { leaves, leaveSoon }
}

const styles = StyleSheet.create({
  stage: { flex: 1, backgroundColor: VIEWER_COLORS.background },
  emptyPage: {
    flex: 1,
    justifyContent: 'center',
    padding: space.xxl,
    backgroundColor: VIEWER_COLORS.background,
  },
  emptyPageText: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
