// Everything that the media service has made, as tiles: pictures open with their versions, videos play.

import { useIsFocused } from 'expo-router'
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { ActivityIndicator, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useConnected } from '@/features/connection/useConnection'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { type TextKey, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import { isVideoJob, type MediaJob } from '@/tarn/media/jobs'
import { type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import { describeMediaError } from '@/tarn/media/mediaErrors'
import { type MediaFilter, MediaGallery } from '@/tarn/media/mediaGallery'
import { countVersions } from '@/tarn/media/versionChain'
import { Segments } from '@/ui/choices/Segments'
import { tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { List } from '@/ui/lists/List'
import { AppText } from '@/ui/text/AppText'
import { inMiddle, radii, sizes, space, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { pictureEdits } from '../pictureEdits'
import { useMediaClient } from '../useMediaClient'
import { useAsker } from '../useMediaSource'
import { GalleryNotice, NothingListed } from './GalleryNotice'
import { GalleryTile } from './GalleryTile'
import { openPicture } from './openPicture'
import { VideoWindow } from './VideoWindow'

const FILTERS: readonly { value: MediaFilter; text: TextKey }[] = [
  { value: 'all', text: 'All' },
  { value: 'image', text: 'Images' },
  { value: 'video', text: 'Videos' },
]

const GAP = space.md
const MANY_COLUMNS_FROM = 720
const SMALLEST_TILE = 96

interface ImagesGalleryProps {
  /** Leads to where a new picture is asked for. */
  onCreateNew: () => void
  /** Room that is left free above. Default none. */
  top?: number
}

export function ImagesGallery(props: ImagesGalleryProps) {
  const client = useMediaClient()
  // What one computer has made is never shown as another's.
  const { deviceKey } = useAsker()
  return client && <Gallery key={deviceKey} client={client} {...props} />
}

function Gallery({ client, onCreateNew, top = 0 }: ImagesGalleryProps & { client: MediaClient }) {
  const t = useT()
  const { muted } = useColors()
  const [gallery] = useState(() => new MediaGallery(client))
  const { filter, jobs, loading, failure } = useSyncExternalStore(gallery.subscribe, gallery.snapshot)
  const [video, setVideo] = useState<MediaJob | null>(null)
  const connected = useConnected()
  const nothingSaved = useNothingSaved()
  useEffect(() => gallery.open(), [gallery])
  useWhenBack(jobs.length === 0, gallery.retry)
  useWhenBack(jobs.length > 0 && Boolean(failure), gallery.lookForNews)
  useOnReturn(gallery.lookForNews)
  useEffect(() => pictureEdits.onResult(gallery.lookForNews), [gallery])
  const open = useStableCallback((job: MediaJob) => {
    if (!isVideoJob(job)) openPicture(client, jobs, job)
    else if (mediaJobPreviewUrl(client, job)) setVideo(job)
    else tell(t("Couldn't play this media."))
  })

  return (
    <View style={{ flex: 1, paddingTop: top }}>
      <View style={HEAD}>
        <View style={{ flex: 1 }}>
          <Segments
            tabs
            options={FILTERS.map(({ value, text }) => ({ value, label: t(text) }))}
            value={filter}
            onChange={gallery.choose}
          />
        </View>
        <CircleButton icon="add" label={t('Create image')} onPress={onCreateNew} />
      </View>
      {Boolean(failure) && jobs.length > 0 && (
        <FailedLoad text={describeMediaError(failure, 'load')} onRetry={gallery.retry} />
      )}
      {jobs.length === 0 && nothingSaved ? (
        <GalleryNotice text={nothingSaved} />
      ) : loading === 'first' || (jobs.length === 0 && !connected) ? (
        <ActivityIndicator color={muted} style={{ paddingTop: space.xxxl * 2 }} />
      ) : jobs.length === 0 ? (
        <NothingListed failure={failure} onRetry={gallery.retry} onCreateNew={onCreateNew} />
      ) : (
        <Tiles client={client} gallery={gallery} onOpen={open} />
      )}
      {video && <VideoWindow client={client} job={video} onClose={() => setVideo(null)} />}
    </View>
  )
}

/** When the screen above has closed. */
function useOnReturn(run: () => void): void {
  const isFocused = useIsFocused()
  const wasFocused = useRef(true)
  const latest = useStableCallback(run)
  useEffect(() => {
    if (isFocused && !wasFocused.current) latest()
    wasFocused.current = isFocused
  }, [isFocused, latest])
}

function FailedLoad({ text, onRetry }: { text: string; onRetry: () => void }) {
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

interface TilesProps {
  client: MediaClient
  gallery: MediaGallery
  onOpen: (job: MediaJob) => void
}

function Tiles({ client, gallery, onOpen }: TilesProps) {
  const t = useT()
  const { muted } = useColors()
  const window = useWindowDimensions()
  const { bottom } = useSafeAreaInsets()
  const { jobs, loading } = useSyncExternalStore(gallery.subscribe, gallery.snapshot)
  const versionsOf = useMemo(() => countVersions(jobs), [jobs])
  const [width, setWidth] = useState(Math.min(window.width, COLUMN.maxWidth))
  const columns = window.width >= MANY_COLUMNS_FROM ? 3 : 2
  const room = width - 2 * sizes.screenPadding - GAP * (columns - 1)
  const side = Math.max(SMALLEST_TILE, Math.floor(room / columns))
  return (
    <View style={GRID} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <List
        // A list can't change its columns.
        key={columns}
        numColumns={columns}
        data={jobs}
        keyExtractor={({ jobId }) => jobId}
        renderItem={({ item }) => (
          <GalleryTile
            client={client}
            job={item}
            side={side}
            versions={versionsOf(item.jobId)}
            onOpen={onOpen}
          />
        )}
        initialNumToRender={6}
        windowSize={5}
        onEndReachedThreshold={0.4}
        onEndReached={gallery.more}
        showsVerticalScrollIndicator={false}
        columnWrapperStyle={{ gap: GAP }}
        contentContainerStyle={{
          gap: GAP,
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
            <View style={FOOT}>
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

const COLUMN = inMiddle(widths.page + 2 * sizes.screenPadding)
const GRID = { flex: 1, ...COLUMN } as const

const HEAD = {
  ...COLUMN,
  flexDirection: 'row',
  alignItems: 'center',
  gap: space.lg,
  paddingHorizontal: sizes.screenPadding,
  paddingBottom: space.lg,
} as const

const FOOT = {
  flexDirection: 'row',
  alignItems: 'center',
  justifyContent: 'center',
  gap: space.md,
  paddingVertical: space.lg,
} as const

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
