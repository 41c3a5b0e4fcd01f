// A strip of the newest photos, just above the composer: one tap attaches one.
import { Image } from 'expo-image'
import { useEffect, useState } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { t } from '@/i18n'
import Animated, {
  Easing,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from '@/platform/motion'
import type { LibraryPhoto } from '@/platform/photoLibrary'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { PRESSED } from '@/ui/pressed'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { plainTiming, resolveMotionDuration, useReduceMotion } from '@/ui/theme/motion'
import { motion, RADIUS_CURVE, radii, space, themedStyles, useElevation } from '@/ui/theme/theme'
import { toggleState } from '@/ui/toggleState'

interface QuickPhotoPickerProps {
  open: boolean
  /** Where the composer stands in the window. */
  composer: AnchorRect | null
  photos: readonly LibraryPhoto[]
  /** The ids of those that are attached, in the order of the attachments. */
  attached: readonly string[]
  onPick: (photo: LibraryPhoto) => void
  onUnpick: (photo: LibraryPhoto) => void
  onLibrary: () => void
  onClose: () => void
}

const TILE = 104
const STEP = TILE + 2
const GAP = 8
const SPRING = { damping: 26, stiffness: 320, mass: 1 }
const LEAVE_MS = 120
/** The badge of the tapped photo is seen before the strip goes. */
const PICK_MS = 90

/** Above the composer and as wide as its photos, but never wider than it nor under the status bar. */
function stripPlace(composer: AnchorRect, photos: number, windowWidth: number, safeTop: number) {
  return {
    left: composer.x,
    top: Math.max(composer.y - TILE - GAP, safeTop + space.md),
    width: Math.min(composer.width, photos * STEP - 2, windowWidth),
    height: TILE,
  }
}

export function QuickPhotoPicker(props: QuickPhotoPickerProps) {
  const { open, composer, photos, attached, onClose, onLibrary } = props
  const styles = useStyles()
  const raised = useElevation().popover
  const { width } = useWindowDimensions()
  const safe = useSafeAreaInsets()
  const { shown, progress, reduceMotion } = useOpening(open)
  const [tapped, setTapped] = useState<string | null>(null)
  const [scrolled, setScrolled] = useState(false)
  const [wasOpen, setWasOpen] = useState(open)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) {
      setTapped(null)
      setScrolled(false)
    }
  }

  const scrim = useAnimatedStyle(() => ({ opacity: progress.get() }))
  const strip = useAnimatedStyle(() => {
    const at = progress.get()
    const opacity = Math.min(1, at / 0.35)
    if (reduceMotion) return { opacity }
    const scale = [
      { scaleX: interpolate(at, [0, 1], [0.45, 1]) },
      { scaleY: interpolate(at, [0, 1], [0.7, 1]) },
    ]
    return { opacity, transform: scale }
  })
  if (!shown || !composer) return null

  const press = (photo: LibraryPhoto) => {
    if (tapped !== null) return
    haptics.selection()
    if (attached.includes(photo.id)) {
      props.onUnpick(photo)
      return
    }
    setTapped(photo.id)
    setTimeout(() => props.onPick(photo), reduceMotion ? 0 : PICK_MS)
  }
  const badge = (id: string) => {
    const place = attached.indexOf(id)
    if (place >= 0) return place + 1
    return id === tapped ? attached.length + 1 : null
  }
  return (
    <ModalWindow label={t('Photos')} leaving={!open} onRequestClose={onClose}>
      <Animated.View style={[styles.scrim, scrim]} />
      <Pressable role="button" aria-label={t('Close')} onPress={onClose} style={styles.backdrop} />
      <Animated.View
        testID="quick-photo-picker"
        style={[styles.strip, raised, stripPlace(composer, photos.length, width, safe.top), strip]}
      >
        <List
          horizontal
          data={photos}
          keyExtractor={({ id }) => id}
          extraData={[attached, tapped]}
          initialNumToRender={5}
          windowSize={5}
          getItemLayout={(_, index) => ({ length: STEP, offset: STEP * index, index })}
          showsHorizontalScrollIndicator={false}
          scrollEventThrottle={32}
          onScroll={({ nativeEvent }) => setScrolled(nativeEvent.contentOffset.x > GAP)}
          renderItem={({ item, index }) => (
            <PhotoTile photo={item} place={index + 1} badge={badge(item.id)} onPress={() => press(item)} />
          )}
        />
        <LibraryPill hidden={scrolled} onPress={onLibrary} />
      </Animated.View>
    </ModalWindow>
  )
}

/** Stays a moment after it was closed, to leave. */
function useOpening(open: boolean) {
  const reduceMotion = useReduceMotion()
  const progress = useSharedValue(0)
  const [shown, setShown] = useState(open)
  if (open && !shown) setShown(true)
  useEffect(() => {
    if (open) {
      progress.set(0)
      progress.set(reduceMotion ? withTiming(1, plainTiming(0, true)) : withSpring(1, SPRING))
      return
    }
    const duration = resolveMotionDuration(LEAVE_MS, reduceMotion)
    const leave = reduceMotion ? plainTiming(0, true) : { duration, easing: Easing.in(Easing.cubic) }
    progress.set(withTiming(0, leave))
    const leaving = setTimeout(() => setShown(false), duration + 20)
    return () => clearTimeout(leaving)
  }, [open, reduceMotion, progress])
  return { shown, progress, reduceMotion }
}

interface PhotoTileProps {
  photo: LibraryPhoto
  place: number
  /** Its place among the attached ones. */
  badge: number | null
  onPress: () => void
}

function PhotoTile({ photo, place, badge, onPress }: PhotoTileProps) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      aria-label={t('Photo {n}', { n: place })}
      {...toggleState(badge !== null)}
      onPress={onPress}
      style={({ pressed }) => [styles.tile, pressed && PRESSED]}
    >
      <Image
        accessibilityLabel={photo.filename}
        source={{ uri: photo.id }}
        contentFit="cover"
        style={styles.photo}
      />
      {badge !== null && (
        <View style={styles.badge}>
          <AppText variant="captionMedium" style={styles.number}>
            {badge}
          </AppText>
        </View>
      )}
    </Pressable>
  )
}

/** Makes room for the photos once they are scrolled. */
function LibraryPill({ hidden, onPress }: { hidden: boolean; onPress: () => void }) {
  const styles = useStyles()
  const reduceMotion = useReduceMotion()
  const opacity = useSharedValue(1)
  useEffect(() => {
    opacity.set(withTiming(hidden ? 0 : 1, plainTiming(motion.appear, reduceMotion)))
  }, [hidden, opacity, reduceMotion])
  const fading = useAnimatedStyle(() => ({ opacity: opacity.get() }))
  return (
    <Animated.View style={[styles.pillPlace, fading, { pointerEvents: hidden ? 'none' : 'auto' }]}>
      <Pressable
        role="button"
        aria-label={t('All photos')}
        onPress={onPress}
        style={({ pressed }) => [styles.pill, pressed && PRESSED]}
      >
        <Icon name="image" size={13} color="white" />
        <AppText variant="captionMedium" style={styles.pillText}>
          {t('All photos')}
        </AppText>
      </Pressable>
    </Animated.View>
  )
}

const useStyles = themedStyles(colors => ({
  scrim: { position: 'absolute', inset: 0, backgroundColor: colors.scrim },
  backdrop: { position: 'absolute', inset: 0 },
  strip: {
    position: 'absolute',
    overflow: 'hidden',
    borderRadius: radii.popover,
    backgroundColor: colors.panel,
    transformOrigin: 'bottom left',
    ...RADIUS_CURVE,
  },
  tile: { width: TILE, height: TILE, marginRight: STEP - TILE },
  photo: { width: TILE, height: TILE },
  badge: {
    position: 'absolute',
    right: space.sm,
    bottom: space.sm,
    minWidth: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: 'white',
  },
  number: { color: '#141413' },
  pillPlace: { position: 'absolute', top: space.md, left: space.md },
  pill: {
    height: 28,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  pillText: { color: 'white' },
}))
