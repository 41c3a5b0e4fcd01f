// The panel that grows out of the bar and lists the places that are no tabs.

import { Platform, Pressable, StyleSheet, View } from 'react-native'
import { type Place, tabLabel } from '@/features/shell/places/places'
import Animated, { type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { useOwnFocus } from '@/platform/ownFocus'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { useReduceMotion } from '@/ui/theme/motion'
import { RADIUS_CURVE, sizes, square, themedStyles, useElevation } from '@/ui/theme/theme'
import type { NeedsYou } from '../whoWaits'
import { IconWithDot, useSpokenDot } from './BarIcon'
import { BAR, BAR_MARGIN, type BarGeometry, menuHeight, PAD, smoothstep } from './barGeometry'
import type { BarMotion } from './barMotion'

const RISES = 20
const ANDROID = Platform.OS === 'android'

interface MoreMenuProps {
  geo: BarGeometry
  motion: BarMotion
  places: readonly Place[]
  /** The height of each one's row. */
  row: number
  /** The page on show, if it is one of them. */
  active: Place | undefined
  needsYou: NeedsYou
  /** It is on its way out, and what lies below may be touched again. */
  closes: boolean
  onChoose: (row: number) => void
}

export function MoreMenu({ geo, motion, places, row, active, needsYou, closes, onChoose }: MoreMenuProps) {
  const styles = useStyles()
  const { popover } = useElevation()
  const isStill = useReduceMotion() || ANDROID
  const height = menuHeight(places.length, row)
  const { progress, menuRow, menuCapsuleOn } = motion
  const surface = useAnimatedStyle(() => {
    const p = Math.min(1, Math.max(0, progress.get()))
    return { opacity: smoothstep(0.08, 0.5, p), transform: [{ translateY: (1 - p) * RISES }] }
  })
  const rows = useAnimatedStyle(() => ({ opacity: smoothstep(0.55, 0.92, progress.get()) }))
  const highlight = useAnimatedStyle(() => ({
    opacity: menuCapsuleOn.get(),
    transform: [{ translateY: menuRow.get() * row }],
  }))
  const focus = useOwnFocus(!closes)
  const place = { left: geo.left - 2, width: geo.width + 4, height, bottom: BAR_MARGIN }
  return (
    <View
      {...focus}
      style={[styles.panel, place, { pointerEvents: closes ? 'none' : 'auto' }]}
      accessibilityViewIsModal
      testID="tab-more-menu"
    >
      <Animated.View style={[styles.surface, popover, ANDROID && styles.flat, styles.look, surface]} />
      <Animated.View style={[styles.rows, rows]}>
        <Animated.View style={[styles.highlight, rowShape(row), highlight]} />
        {places.map((place, index) => (
          <MenuRow
            key={place.id}
            place={place}
            height={row}
            clock={isStill ? null : motion.clock}
            fromBottom={places.length - 1 - index}
            dot={needsYou(place.id)}
            selected={place === active}
            onPress={() => onChoose(index)}
          />
        ))}
      </Animated.View>
    </View>
  )
}

export const ROWS_TOTAL = 617
const FIRST_DELAY = 45
const NEXT_DELAY = 32
const RISE = 14
const RISE_FADE = 160
const RISE_OMEGA = (2 * Math.PI) / 0.38
const RISE_ZETA = 0.58
const SWING = Math.sqrt(1 - RISE_ZETA ** 2)

interface MenuRowProps extends MenuRowContentProps {
  /** Null where rows stand still. */
  clock: SharedValue<number> | null
  fromBottom: number
}

function MenuRow({ clock, fromBottom, ...row }: MenuRowProps) {
  return clock ? (
    <AnimatedMenuRow clock={clock} fromBottom={fromBottom} {...row} />
  ) : (
    <MenuRowContent {...row} />
  )
}

/** The lowest comes first. Each swings a little beyond its place. */
function AnimatedMenuRow({ clock, fromBottom, ...row }: MenuRowProps & { clock: SharedValue<number> }) {
  const rising = useAnimatedStyle(() => {
    const ms = clock.get() * ROWS_TOTAL - FIRST_DELAY - NEXT_DELAY * fromBottom
    if (ms <= 0) return { opacity: 0, transform: [{ translateY: RISE }] }
    const s = ms / 1000
    const swing = RISE_OMEGA * SWING * s
    const below =
      RISE * Math.exp(-RISE_ZETA * RISE_OMEGA * s) * (Math.cos(swing) + (RISE_ZETA / SWING) * Math.sin(swing))
    return {
      opacity: 1 - (1 - Math.min(1, ms / RISE_FADE)) ** 3,
      transform: [{ translateY: below }],
    }
  })
  return (
    <Animated.View style={rising}>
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
  const spoken = useSpokenDot(dot)
  return (
    <Pressable
      role="button"
      aria-label={label}
      {...spoken.row}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={({ pressed }) => [styles.row, rowShape(height), pressed && styles.pressed]}
    >
      <View style={styles.icon}>
        <IconWithDot dot={dot} spoken={spoken}>
          <Icon name={place.icon} size={sizes.icon} />
        </IconWithDot>
      </View>
      <AppText tone="ink" numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
    </Pressable>
  )
}

const rowShape = (height: number) => ({ height, borderRadius: height / 2 })

const useStyles = themedStyles(colors => ({
  panel: { position: 'absolute', outlineWidth: 0 },
  rows: { ...StyleSheet.absoluteFill, paddingVertical: PAD },
  surface: { ...StyleSheet.absoluteFill },
  look: {
    backgroundColor: colors.popoverSolid,
    borderRadius: BAR / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    ...RADIUS_CURVE,
  },
  /** Shadows of what moves are drawn anew for each frame there. */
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
  icon: square(24),
  label: { flex: 1 },
}))
