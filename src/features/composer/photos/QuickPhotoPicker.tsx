// A strip of the newest photos, just above the composer. Tapping a photo attaches it.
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
import type { LibraryPhoto } from '@/platform/photoLibraryApi'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import type { AnchorRect } from '@/ui/menus/popoverPosition'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { defaultEasingTiming, resolveMotionDuration, useReduceMotion } from '@/ui/theme/animationTimings'
import { motion, RADIUS_CURVE, radii, space, themedStyles, useElevation } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

interface QuickPhotoPickerProps {
  open: boolean
  /** Position of the composer in the window. */
  composer: AnchorRect | null
  /**
   * The strip's width follows from how many there are.
   */
  photos: readonly LibraryPhoto[]
  /** Ids of the attached photos, in the order of the attachments. */
  attached: readonly string[]
  /**
   * Called after a short delay that shows the badge, while `onUnpick` is called at once.
   */
  onPick: (photo: LibraryPhoto) => void
  onUnpick: (photo: LibraryPhoto) => void
  onLibrary: () => void
  onClose: () => void
}

const TILE_SIZE = 104
/**
 * A tile and the gap of 2 after it: 106. The strip's width, the list's layout and the tile's
 * margin all derive from it and must agree.
 */
const TILE_STRIDE = TILE_SIZE + 2
const GAP = 8
/**
 * Damped below the critical value, which is 2 × √320, about 35.8, so the strip swings slightly
 * past its full size before it settles.
 */
const SPRING = { damping: 26, stiffness: 320, mass: 1 }
const CLOSE_MS = 120
/** Delay before a tapped photo is attached and the strip closes, so that the user can see the photo's badge. */
const PICK_DELAY_MS = 90

/**
 * Places the strip above the composer, as wide as its photos. It is never wider than the composer and doesn't overlap
 * the status bar.
 */
function stripPosition(composer: AnchorRect, photoCount: number, windowWidth: number, safeTop: number) {
  // A composer at y 700 puts the top at 700 - 104 - 8 = 588, unless the status bar pushes it
  // lower. Three photos take 3 × 106 - 2 = 316, since the last one needs no gap after it. With
  // more photos than fit, the composer's width wins and the list scrolls.
  return {
    left: composer.x,
    top: Math.max(composer.y - TILE_SIZE - GAP, safeTop + space.md),
    width: Math.min(composer.width, photoCount * TILE_STRIDE - 2, windowWidth),
    height: TILE_SIZE,
  }
}

export function QuickPhotoPicker(props: QuickPhotoPickerProps) {
  const { open, composer, photos, attached, onClose, onLibrary } = props
  const styles = useStyles()
  const elevation = useElevation().popover
  const { width } = useWindowDimensions()
  const safeAreaInsets = useSafeAreaInsets()
  const { shown, progress, reduceMotion } = useOpenAnimation(open)
  const [tapped, setTapped] = useState<string | null>(null)
  const [scrolled, setScrolled] = useState(false)
  const [wasOpen, setWasOpen] = useState(open)
  // Resets during the render instead of in an effect, so a reopened strip isn't drawn first with
  // the last tap's badge. Only opening resets: while the strip closes, the tapped photo keeps its
  // badge.
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) {
      setTapped(null)
      setScrolled(false)
    }
  }

  const scrimStyle = useAnimatedStyle(() => ({ opacity: progress.get() }))
  const stripStyle = useAnimatedStyle(() => {
    const at = progress.get()
    // Fully opaque after about a third of the way: progress 0.07 gives 0.2, and 0.35 gives 1. The
    // cap also holds when the spring goes past 1.
    const opacity = Math.min(1, at / 0.35)
    // With reduced motion the strip only changes its opacity and doesn't grow.
    if (reduceMotion) return { opacity }
    const scale = [
      { scaleX: interpolate(at, [0, 1], [0.45, 1]) },
      { scaleY: interpolate(at, [0, 1], [0.7, 1]) },
    ]
    return { opacity, transform: scale }
  })
  // Has to stay below the hooks above, which must run in every render. `shown` rather than `open`
  // decides, so that the closing animation is still drawn.
  if (!shown || !composer) return null

  const togglePhoto = (photo: LibraryPhoto) => {
    // One pick per opening. `tapped` stays set until the strip opens again, so taps during the
    // delay or the closing animation do nothing.
    if (tapped !== null) return
    haptics.selection()
    // Removing a photo doesn't set `tapped`, so the strip stays open and further photos can be
    // tapped.
    if (attached.includes(photo.id)) {
      props.onUnpick(photo)
      return
    }
    setTapped(photo.id)
    setTimeout(() => props.onPick(photo), reduceMotion ? 0 : PICK_DELAY_MS)
  }
  // A tapped photo gets the next number before it is attached. With two attached it shows 3, and
  // once it is attached as the third, its index 2 gives 3 again, so the badge doesn't jump.
  const badge = (id: string) => {
    const index = attached.indexOf(id)
    if (index >= 0) return index + 1
    return id === tapped ? attached.length + 1 : null
  }
  // The order of the children matters: the close button covers the dimmed background, and the
  // strip lies above both, so a tap beside the strip closes it. The badges depend on `attached`
  // and `tapped`, which aren't part of `data`, so the list gets them as `extraData`.
  return (
    <ModalWindow label={t('Photos')} isClosing={!open} onRequestClose={onClose}>
      <Animated.View style={[styles.scrim, scrimStyle]} />
      <Pressable role="button" aria-label={t('Close')} onPress={onClose} style={styles.backdrop} />
      <Animated.View
        testID="quick-photo-picker"
        style={[
          styles.strip,
          elevation,
          stripPosition(composer, photos.length, width, safeAreaInsets.top),
          stripStyle,
        ]}
      >
        <List
          horizontal
          data={photos}
          keyExtractor={({ id }) => id}
          extraData={[attached, tapped]}
          initialNumToRender={5}
          windowSize={5}
          getItemLayout={(_, index) => ({ length: TILE_STRIDE, offset: TILE_STRIDE * index, index })}
          showsHorizontalScrollIndicator={false}
          scrollEventThrottle={32}
          onScroll={({ nativeEvent }) => setScrolled(nativeEvent.contentOffset.x > GAP)}
          renderItem={({ item, index }) => (
            <PhotoTile
              photo={item}
              position={index + 1}
              badge={badge(item.id)}
              onPress={() => togglePhoto(item)}
            />
          )}
        />
        <LibraryPill hidden={scrolled} onPress={onLibrary} />
      </Animated.View>
    </ModalWindow>
  )
}

/** `shown` stays true until the closing animation has finished. */
function useOpenAnimation(open: boolean) {
  const reduceMotion = useReduceMotion()
  const progress = useSharedValue(0)
  const [shown, setShown] = useState(open)
  // Set during the render, so the strip doesn't wait for an effect to appear.
  if (open && !shown) setShown(true)
  useEffect(() => {
    if (open) {
      // Starts from zero even if the strip is reopened while it is still closing.
      progress.set(0)
      progress.set(reduceMotion ? withTiming(1, defaultEasingTiming(0, true)) : withSpring(1, SPRING))
      return
    }
    const duration = resolveMotionDuration(CLOSE_MS, reduceMotion)
    const closeAnimation = reduceMotion
      ? defaultEasingTiming(0, true)
      : { duration, easing: Easing.in(Easing.cubic) }
    progress.set(withTiming(0, closeAnimation))
    // Waits 20 ms longer than the animation, so that the strip isn't removed before its last
    // frame. Reopening clears the timer, which would otherwise hide the strip that has just
    // opened.
    const hideTimer = setTimeout(() => setShown(false), duration + 20)
    return () => clearTimeout(hideTimer)
  }, [open, reduceMotion, progress])
  return { shown, progress, reduceMotion }
}

interface PhotoTileProps {
  /**
   * Its id also serves as the address from which the image is loaded.
   */
  photo: LibraryPhoto
  /**
   * Place in the strip, starting at 1, for the spoken label.
   */
  position: number
  /** Position among the attached photos, starting at 1. Null if this photo isn't attached. */
  badge: number | null
  onPress: () => void
}

function PhotoTile({ photo, position, badge, onPress }: PhotoTileProps) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      aria-label={t('Photo {n}', { n: position })}
      {...toggleProps(badge !== null)}
      onPress={onPress}
      style={({ pressed }) => [styles.tile, pressed && PRESSED_STYLE]}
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

/** The button that opens the photo library. Fades out when the user scrolls, so that it doesn't cover the photos. */
function LibraryPill({ hidden, onPress }: { hidden: boolean; onPress: () => void }) {
  const styles = useStyles()
  const reduceMotion = useReduceMotion()
  const opacity = useSharedValue(1)
  useEffect(() => {
    opacity.set(withTiming(hidden ? 0 : 1, defaultEasingTiming(motion.appear, reduceMotion)))
  }, [hidden, opacity, reduceMotion])
  // Only the opacity is animated. Touches are switched off as soon as `hidden` is set, so a tap
  // during the fade already reaches the photo below.
  const fadeStyle = useAnimatedStyle(() => ({ opacity: opacity.get() }))
  return (
    <Animated.View style={[styles.pillPlace, fadeStyle, { pointerEvents: hidden ? 'none' : 'auto' }]}>
      <Pressable
        role="button"
        aria-label={t('All photos')}
        onPress={onPress}
        style={({ pressed }) => [styles.pill, pressed && PRESSED_STYLE]}
      >
        <Icon name="image" size={13} color="white" />
        <AppText variant="captionMedium" style={styles.pillText}>
          {t('All photos')}
        </AppText>
      </Pressable>
    </Animated.View>
  )
}

/**
 * The strip clips its tiles to the rounded corners and grows from its bottom left, the corner next
 * to the composer. A tile's margin is 106 - 104 = 2, which makes its real width the one that the
 * list is told.
 */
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
  tile: { width: TILE_SIZE, height: TILE_SIZE, marginRight: TILE_STRIDE - TILE_SIZE },
  photo: { width: TILE_SIZE, height: TILE_SIZE },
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
