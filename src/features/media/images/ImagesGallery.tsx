// Shows everything that the media service has made, as tiles. Images open together with their versions, and videos
// start to play.

import { useIsFocused } from 'expo-router'
import { useEffect, useLayoutEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import {
  ActivityIndicator,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  useWindowDimensions,
  View,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useRetryDownloadOnReconnect, useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { type TextKey, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import { type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import { describeMediaError } from '@/tarn/media/mediaErrors'
import { type MediaFilter, MediaGalleryLoader } from '@/tarn/media/mediaGalleryLoader'
import { isVideoJob, type MediaJob } from '@/tarn/media/mediaGenerationShapes'
import { createVersionCountLookup } from '@/tarn/media/versionChain'
import { Segments } from '@/ui/choices/Segments'
import { tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { List, type ListHandle } from '@/ui/lists/List'
import { AppText } from '@/ui/text/AppText'
import {
  centeredColumnStyle,
  maxContentWidths,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { imageEditRunner } from '../sharedImageEditRunner'
import { useMediaClient } from '../useMediaClient'
import { usePairedComputer } from '../useMediaSource'
import { FullScreenVideo } from './FullScreenVideo'
import { EmptyImageGallery, ImageGalleryNotice } from './ImageGalleryNotice'
import { ImageGalleryTile } from './ImageGalleryTile'
import { openPictureVersions } from './openPictureVersions'

/**
 * Holds text keys and not translated texts, because this list is created once when the module
 * loads. The gallery translates them on each render.
 */
const FILTERS: readonly { value: MediaFilter; text: TextKey }[] = [
  { value: 'all', text: 'All' },
  { value: 'image', text: 'Images' },
  { value: 'video', text: 'Videos' },
]

/**
 * Used between columns and between rows. It is also part of the computed row height, so the styles
 * of the list and the calculation must use the same gap.
 */
const TILE_GAP = space.md
const THREE_COLUMNS_MIN_WIDTH = 720
const MIN_TILE_SIZE = 96

interface ImagesGalleryProps {
  /** Opens the screen on which the user can request a new image. */
  onCreateNew: () => void
  /** Padding at the top. Default 0. */
  top?: number
}

/**
 * Shows nothing as long as there is no media client.
 */
export function ImagesGallery(props: ImagesGalleryProps) {
  const client = useMediaClient()
  // The key creates a new gallery for each computer, so that images of one computer never appear as images of another.
  const { deviceKey } = usePairedComputer()
  return client && <Gallery key={deviceKey} client={client} {...props} />
}

/**
 * Owns the loader and decides what fills the space below the header. The order of the cases
 * matters: the offline message comes first, then the spinner, then the notice for an empty
 * gallery, and the tiles only if there is at least one job.
 */
function Gallery({ client, onCreateNew, top = 0 }: ImagesGalleryProps & { client: MediaClient }) {
  const t = useT()
  const { muted } = useColors()
  // The initializer runs once for each mounted gallery. A later change of the `client` prop alone
  // doesn't replace the loader; only the key set by the parent does.
  const [gallery] = useState(() => new MediaGalleryLoader(client))
  const { filter, jobs, loading, failure } = useSyncExternalStore(gallery.subscribe, gallery.snapshot)
  const [video, setVideo] = useState<MediaJob | null>(null)
  // Without a connection, an empty list proves nothing about what exists on the computer. The
  // spinner is then shown instead of the claim that there are no images yet.
  const connected = useIsComputerConnected()
  const offlineMessage = useNotAvailableOfflineMessage()
  // Whatever `open` returns becomes the cleanup of the effect, which runs when the gallery is
  // unmounted.
  useEffect(() => gallery.open(), [gallery])
  // The two conditions exclude each other. With an empty list the load itself is retried after a
  // reconnect; with tiles on the screen and a failure, only new jobs are loaded, so the tiles stay
  // in place.
  useRetryOnReconnect(jobs.length === 0, gallery.retry)
  useRetryDownloadOnReconnect(jobs.length > 0 && Boolean(failure), gallery.loadNewJobs)
  useOnReturn(gallery.loadNewJobs)
  // An edit can finish while the gallery is open, so each result makes it look for new jobs. The
  // returned function ends the subscription.
  useEffect(() => imageEditRunner.onResult(gallery.loadNewJobs), [gallery])
  // Kept stable for the memoized tiles, but it needs the current `jobs` to find the versions of an
  // image. A video without a preview URL gets a message, because the player would have nothing to
  // play.
  const open = useStableCallback((job: MediaJob) => {
    if (!isVideoJob(job)) openPictureVersions(client, jobs, job)
    else if (mediaJobPreviewUrl(client, job)) setVideo(job)
    else tell(t("Couldn't play this media."))
  })

  return (
    <View style={{ flex: 1, paddingTop: top }}>
      <View style={HEADER_STYLE}>
        <View style={{ flex: 1 }}>
          <Segments
            tabs
            options={FILTERS.map(({ value, text }) => ({ value, label: t(text) }))}
            value={filter}
            onChange={gallery.setFilter}
          />
        </View>
        <CircleButton icon="add" label={t('Create image')} onPress={onCreateNew} />
      </View>
      {Boolean(failure) && jobs.length > 0 && (
        <LoadErrorBanner text={describeMediaError(failure, 'load')} onRetry={gallery.retry} />
      )}
      {jobs.length === 0 && offlineMessage ? (
        <ImageGalleryNotice text={offlineMessage} />
      ) : loading === 'first' || (jobs.length === 0 && !connected) ? (
        <ActivityIndicator color={muted} style={{ paddingTop: space.xxxl * 2 }} />
      ) : jobs.length === 0 ? (
        <EmptyImageGallery failure={failure} onRetry={gallery.retry} onCreateNew={onCreateNew} />
      ) : (
        <TileGrid client={client} gallery={gallery} onOpen={open} />
      )}
      {video && <FullScreenVideo client={client} job={video} onClose={() => setVideo(null)} />}
    </View>
  )
}

/** Calls `run` when the user returns from a screen that covered this one. */
function useOnReturn(run: () => void): void {
  const isFocused = useIsFocused()
  // Starts as true, so that the first render with focus doesn't count as a return. With the focus
  // going true, false, true, `run` is called once, at the last step.
  const wasFocused = useRef(true)
  const latest = useStableCallback(run)
  useEffect(() => {
    if (isFocused && !wasFocused.current) latest()
    // Must come after the comparison, or the previous state would be lost before it is read.
    wasFocused.current = isFocused
  }, [isFocused, latest])
}

/**
 * Shown above tiles that are already loaded. If there are none, the notice for the empty gallery
 * describes the failure instead.
 */
function LoadErrorBanner({ text, onRetry }: { text: string; onRetry: () => void }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.failed} role="alert">
      <AppText variant="secondary" numberOfLines={2} style={{ flex: 1 }}>
        {text}
      </AppText>
      <PillButton label={t('Retry')} onPress={onRetry} />
    </View>
  )
}

interface TileGridProps {
  client: MediaClient
  /**
   * The grid gets the loader and not just the jobs, because scrolling to the end and pulling to
   * refresh call it directly.
   */
  gallery: MediaGalleryLoader
  onOpen: (job: MediaJob) => void
}

function TileGrid({ client, gallery, onOpen }: TileGridProps) {
  const t = useT()
  const { muted } = useColors()
  const window = useWindowDimensions()
  const { bottom } = useSafeAreaInsets()
  const { jobs, loading } = useSyncExternalStore(gallery.subscribe, gallery.snapshot)
  // Built again only when the list of jobs changes, not on each layout or loading state.
  const versionCountOf = useMemo(() => createVersionCountLookup(jobs), [jobs])
  // An estimate for the first render. `onLayout` then replaces it with the measured width.
  const [width, setWidth] = useState(Math.min(window.width, COLUMN_STYLE.maxWidth))
  // Depends on the width of the window, not on that of the column, which has a maximum.
  const columns = window.width >= THREE_COLUMNS_MIN_WIDTH ? 3 : 2
  // There is one gap fewer than there are columns. With a width of 400, a padding of 16 and a gap
  // of 8, for instance, two columns share 400 - 32 - 8 = 360, so each tile is 180 wide.
  const availableWidth = width - 2 * sizes.screenPadding - TILE_GAP * (columns - 1)
  // Rounded down, so that the tiles of a row never add up to more than the available width, unless
  // the minimum size applies.
  const tileSize = Math.max(MIN_TILE_SIZE, Math.floor(availableWidth / columns))
  // The distance from the top of one row to the next. `getItemLayout` and the scroll position both
  // rely on it.
  const rowHeight = tileSize + TILE_GAP
  const position = useListPosition({ width, columns, rowHeight })
  return (
    <View style={GRID_STYLE} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <List
        // A list can't change its number of columns, so create a new list.
        key={columns}
        {...position}
        numColumns={columns}
        getItemLayout={(_, row) => ({ index: row, length: tileSize, offset: row * rowHeight })}
        data={jobs}
        keyExtractor={({ jobId }) => jobId}
        renderItem={({ item }) => (
          <ImageGalleryTile
            client={client}
            job={item}
            size={tileSize}
            versionCount={versionCountOf(item.jobId)}
            onOpen={onOpen}
          />
        )}
        initialNumToRender={6}
        windowSize={5}
        onEndReachedThreshold={0.4}
        onEndReached={gallery.loadMore}
        showsVerticalScrollIndicator={false}
        columnWrapperStyle={{ gap: TILE_GAP }}
        contentContainerStyle={{
          gap: TILE_GAP,
          paddingHorizontal: sizes.screenPadding,
          paddingTop: space.xs,
          paddingBottom: bottom + 40,
        }}
        refreshControl={
          <RefreshControl
            refreshing={loading === 'refresh'}
            onRefresh={gallery.refresh}
            tintColor={muted}
            colors={[muted]}
          />
        }
        ListFooterComponent={
          loading === 'more' ? (
            <View style={FOOTER_STYLE}>
              <ActivityIndicator size="small" color={muted} />
              <AppText variant="secondary" tone="muted">
                {t('Loading more…')}
              </AppText>
            </View>
          ) : undefined
        }
      />
    </View>
  )
}

interface TileLayout {
  width: number
  columns: number
  rowHeight: number
}

/** Keeps the same tiles at the top when the phone is rotated. */
function useListPosition({ width, columns, rowHeight }: TileLayout) {
  const ref = useRef<ListHandle<MediaJob>>(null)
  // Index of the first tile in the top row. It is held outside the list, so it survives when a new
  // number of columns replaces the list, and as a ref it doesn't cause a render on each scroll.
  const firstVisible = useRef(0)
  useLayoutEffect(() => {
    // Tile 8 is in row 4 with two columns and in row 2 with three, so the same tile returns to the
    // top although the offset differs.
    const offset = Math.floor(firstVisible.current / columns) * rowHeight
    const scroll = () => ref.current?.scrollToOffset({ offset, animated: false })
    // Runs in a layout effect, so the list is moved before the new layout is painted where the
    // platform allows it.
    scroll()
    // Android scrolls before the tiles have their new size, and only as far as their old size allows. Scroll again.
    const timer = setTimeout(scroll, 50)
    // Without this, a second rotation within 50 ms would be followed by a scroll to the offset of
    // the first.
    return () => clearTimeout(timer)
  }, [columns, rowHeight])
  const onScroll = useStableCallback(({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    // While the phone is being rotated, the tiles still have their old size, so the scroll position is meaningless.
    if (Math.abs(nativeEvent.layoutMeasurement.width - width) > 1) return
    // Rounds to the nearest row: with a row height of 200, an offset of 490 gives row 2 and 510
    // gives row 3.
    const row = Math.round(nativeEvent.contentOffset.y / rowHeight)
    // If the row still contains the tile, keep it, so that the list returns to it when the phone is rotated back.
    if (row !== Math.floor(firstVisible.current / columns)) firstVisible.current = row * columns
  })
  // Both are spread onto the list: the ref lets the effect scroll it, and the handler records
  // where the user has scrolled.
  return { ref, onScroll }
}

/**
 * The padding on both sides is added to the maximum, so that the content itself can reach the full
 * page width. The header and the grid share this style and therefore line up.
 */
const COLUMN_STYLE = centeredColumnStyle(maxContentWidths.page + 2 * sizes.screenPadding)
const GRID_STYLE = { flex: 1, ...COLUMN_STYLE } as const

const HEADER_STYLE = {
  ...COLUMN_STYLE,
  flexDirection: 'row',
  alignItems: 'center',
  gap: space.lg,
  paddingHorizontal: sizes.screenPadding,
  paddingBottom: space.lg,
} as const

const FOOTER_STYLE = {
  flexDirection: 'row',
  alignItems: 'center',
  justifyContent: 'center',
  gap: space.md,
  paddingVertical: space.lg,
} as const

/**
 * The margin at the sides equals the screen padding, so the banner lines up with the tiles on
 * narrow screens.
 */
const useStyles = themedStyles(colors => ({
  failed: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    marginHorizontal: sizes.screenPadding,
    marginBottom: space.lg,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
