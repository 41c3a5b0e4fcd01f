// Menu that expands from the tab bar and lists the app's main pages that aren't pinned as tabs.

import { Platform, Pressable, StyleSheet, View } from 'react-native'
import { type Place, tabLabel } from '@/features/shell/places/navigationDestinations'
import Animated, { type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { useOverlayFocusProps } from '@/platform/overlayFocusProps'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import { centeredSquareStyle, RADIUS_CURVE, sizes, themedStyles, useElevation } from '@/ui/theme/theme'
import type { TabNeedsAttention } from '../useTabNeedsAttention'
import { IconWithAttentionDot, useAttentionDotAccessibility } from './TabBarIcons'
import type { TabBarAnimationValues } from './tabBarAnimations'
import {
  type BarGeometry,
  computeMenuHeight,
  FLOATING_TAB_BAR_HEIGHT,
  PAD,
  smoothstep,
  TAB_BAR_BOTTOM_MARGIN,
} from './tabBarGeometry'

/**
 * How far below its final place the panel starts. At progress 0.5 it is still 10 too low.
 */
const PANEL_RISE = 20
const IS_ANDROID = Platform.OS === 'android'

interface MoreMenuProps {
  geo: BarGeometry
  motion: TabBarAnimationValues
  places: readonly Place[]
  /** Height of each row. */
  rowHeight: number
  /** The main page that is open, if the menu contains it. */
  activePlace: Place | undefined
  needsYou: TabNeedsAttention
  /** The closing animation is running. The page below can already be touched. */
  isClosing: boolean
  onChoose: (row: number) => void
}

export function MoreMenu({
  geo,
  motion,
  places,
  rowHeight,
  activePlace,
  needsYou,
  isClosing,
  onChoose,
}: MoreMenuProps) {
  const styles = useStyles()
  const { popover } = useElevation()
  // Stops only the rows' one-by-one rise. The panel and the rows as a group still fade with
  // `progress`.
  const isStatic = useReduceMotion() || IS_ANDROID
  const height = computeMenuHeight(places.length, rowHeight)
  const { progress, menuRow, menuCapsuleOn } = motion
  // Clamped, so a progress beyond 1 can't lift the panel above its final place.
  const surfaceStyle = useAnimatedStyle(() => {
    const p = Math.min(1, Math.max(0, progress.get()))
    return { opacity: smoothstep(0.08, 0.5, p), transform: [{ translateY: (1 - p) * PANEL_RISE }] }
  })
  // The rows start to fade in at 0.55, after the surface is opaque at 0.5, so their text doesn't
  // show on a half-transparent panel. If progress runs back, the rows disappear first.
  const rowsStyle = useAnimatedStyle(() => ({ opacity: smoothstep(0.55, 0.92, progress.get()) }))
  // `menuRow` may be a fraction while the highlight moves between rows. With rows 48 high, row 2
  // puts it at 96.
  const highlightStyle = useAnimatedStyle(() => ({
    opacity: menuCapsuleOn.get(),
    transform: [{ translateY: menuRow.get() * rowHeight }],
  }))
  const focus = useOverlayFocusProps(!isClosing)
  // The panel is 2 wider than the bar on each side: a bar at 16 with width 358 gives 14 and 362.
  // It is anchored at the bottom, so more rows make it grow upward.
  const position = { left: geo.left - 2, width: geo.width + 4, height, bottom: TAB_BAR_BOTTOM_MARGIN }
  // While closing, the panel takes no touches, so they reach the page below. `flat` must come
  // after `popover`, or the elevation of `popover` would win on Android.
  return (
    <View
      {...focus}
      style={[styles.panel, position, { pointerEvents: isClosing ? 'none' : 'auto' }]}
      accessibilityViewIsModal
      testID="tab-more-menu"
    >
      <Animated.View
        style={[styles.surface, popover, IS_ANDROID && styles.flat, styles.look, surfaceStyle]}
      />
      <Animated.View style={[styles.rows, rowsStyle]}>
        <Animated.View style={[styles.highlight, rowShapeStyle(rowHeight), highlightStyle]} />
        {places.map((place, index) => (
          <MenuRow
            key={place.id}
            place={place}
            height={rowHeight}
            clock={isStatic ? null : motion.clock}
            fromBottom={places.length - 1 - index}
            dot={needsYou(place.id)}
            selected={place === activePlace}
            onPress={() => onChoose(index)}
          />
        ))}
      </Animated.View>
    </View>
  )
}

/** Duration of the rows' animation in ms: the delay of the seventh row, and the 380 ms that each row needs. */
export const ROWS_TOTAL = 617
/**
 * `ROWS_TOTAL` is worked out by hand from this delay and the next: 45 + 6 × 32 + 380 = 617. Change
 * them together.
 */
const FIRST_ROW_DELAY_MS = 45
const ROW_DELAY_MS = 32
const ROW_RISE = 14
const ROW_FADE_MS = 160
/** The rows rise like a damped spring with this angular frequency (per second) and damping ratio. */
const RISE_OMEGA = (2 * Math.PI) / 0.38
const RISE_ZETA = 0.58
/**
 * About 0.81. The damping ratio must stay below 1: at 1 this would be 0, and the division in the
 * row's style would give NaN.
 */
const DAMPED_FREQUENCY_RATIO = Math.sqrt(1 - RISE_ZETA ** 2)

interface MenuRowProps extends MenuRowContentProps {
  /** Progress of the animation, from 0 to 1. Null if the rows aren't animated. */
  clock: SharedValue<number> | null
  /**
   * 0 for the last row, which moves first. Each row above it starts 32 ms later.
   */
  fromBottom: number
}

/**
 * Two components, because a hook can't be called conditionally. If `clock` changes between null
 * and a value, the row is mounted anew.
 */
function MenuRow({ clock, fromBottom, ...row }: MenuRowProps) {
  return clock ? (
    <AnimatedMenuRow clock={clock} fromBottom={fromBottom} {...row} />
  ) : (
    <MenuRowContent {...row} />
  )
}

/** The rows rise one after another, starting at the bottom. Each overshoots its final position a little. */
function AnimatedMenuRow({ clock, fromBottom, ...row }: MenuRowProps & { clock: SharedValue<number> }) {
  const riseStyle = useAnimatedStyle(() => {
    // Time since this row's own start. At clock 0.5, the third row from the bottom has 308.5 - 45
    // - 64 = 199.5 ms behind it.
    const ms = clock.get() * ROWS_TOTAL - FIRST_ROW_DELAY_MS - ROW_DELAY_MS * fromBottom
    // Holds the row at its start until its turn. With a negative time, the exponential below would
    // grow above 1 and throw the row far off.
    if (ms <= 0) return { opacity: 0, transform: [{ translateY: ROW_RISE }] }
    const s = ms / 1000
    const phase = RISE_OMEGA * DAMPED_FREQUENCY_RATIO * s
    // A spring released at rest: at time 0 the offset is 14. After about 233 ms the phase reaches
    // π and the row is 1.5 above its final place, then it settles.
    const offset =
      ROW_RISE *
      Math.exp(-RISE_ZETA * RISE_OMEGA * s) *
      (Math.cos(phase) + (RISE_ZETA / DAMPED_FREQUENCY_RATIO) * Math.sin(phase))
    // The fade starts fast and slows down: after 80 of its 160 ms the row is at 0.875 opacity.
    return {
      opacity: 1 - (1 - Math.min(1, ms / ROW_FADE_MS)) ** 3,
      transform: [{ translateY: offset }],
    }
  })
  return (
    <Animated.View style={riseStyle}>
      <MenuRowContent {...row} />
    </Animated.View>
  )
}

interface MenuRowContentProps {
  place: Place
  height: number
  dot: boolean
  selected: boolean
  onPress: () => void
}

function MenuRowContent({ place, height, dot, selected, onPress }: MenuRowContentProps) {
  const styles = useStyles()
  const label = tabLabel(place.id)
  const dotAccessibility = useAttentionDotAccessibility(dot)
  return (
    <Pressable
      role="button"
      aria-label={label}
      {...dotAccessibility.rowProps}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={({ pressed }) => [styles.row, rowShapeStyle(height), pressed && styles.pressed]}
    >
      <View style={styles.icon}>
        <IconWithAttentionDot dot={dot} dotAccessibility={dotAccessibility}>
          <Icon name={place.icon} size={sizes.icon} />
        </IconWithAttentionDot>
      </View>
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * Used by the rows and the highlight, so both have the same rounded shape and cover each other
 * exactly.
 */
const rowShapeStyle = (height: number) => ({ height, borderRadius: height / 2 })

/**
 * A row's margin and padding add up to 14, so its content stays 14 from the edge if `PAD` changes.
 * The highlight's `top` equals the padding of `rows`, which puts row 0 under it without an offset.
 */
const useStyles = themedStyles(colors => ({
  panel: { position: 'absolute', outlineWidth: 0 },
  rows: { ...StyleSheet.absoluteFill, paddingVertical: PAD },
  surface: { ...StyleSheet.absoluteFill },
  look: {
    backgroundColor: colors.popoverSolid,
    borderRadius: FLOATING_TAB_BAR_HEIGHT / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    ...RADIUS_CURVE,
  },
  /** No shadow during the animation, because Android would redraw it on each frame. */
  flat: { elevation: 0 },
  highlight: {
    position: 'absolute',
    left: PAD,
    right: PAD,
    top: PAD,
    backgroundColor: colors.fillSecondary,
  },
  row: {
    marginHorizontal: PAD,
    paddingLeft: 14 - PAD,
    paddingRight: 14 - PAD,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  pressed: { backgroundColor: colors.fillSecondary },
  icon: centeredSquareStyle(24),
  label: { flex: 1 },
}))
