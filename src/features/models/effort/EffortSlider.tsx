// Sets how hard a model thinks, with a slider to tap or drag. If there are too many levels for a slider, buttons are
// shown instead.
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import {
  PanResponder,
  Pressable,
  type PressableProps,
  type StyleProp,
  View,
  type ViewStyle,
} from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors, withAlpha } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import {
  effortIndexFromPosition,
  type LabeledSettingValue,
  shouldWarnAboutEffort,
  thinkingWords,
} from './reasoningEffort'

interface EffortSliderProps {
  /** Default: "How hard to think". */
  label?: string
  options: readonly LabeledSettingValue[]
  value: string
  onChange: (value: string) => void
  disabled?: boolean
  /** True while the list opened by the header button is visible. */
  focused?: boolean
  /** If set, the current value in the header is a button that calls this function. */
  onHeaderPress?: () => void
  testID?: string
}

/**
 * Five options still give the dial; a sixth switches to the wrapping row of pills, which can only
 * be tapped.
 */
const MAX_DIAL_STOPS = 5

/**
 * Holds no choice of its own: `value` comes from the parent, and every tap or drag step goes
 * through `choose` to `onChange`. The dial and the pill bar take the same props, so either can
 * stand under the header.
 */
export function EffortSlider(props: EffortSliderProps) {
  const { options, value, onChange, disabled = false, testID } = props
  const styles = useStyles()
  // `findIndex` gives -1 for a value that isn't among the options. The first option is then shown
  // as selected, without a call of `onChange`.
  const current = Math.max(
    0,
    options.findIndex(option => option.value === value),
  )
  // The selected index is also stored in a ref, because a drag can pass several stops before the component renders
  // again.
  const selected = useRef(current)
  // Without a dependency list this runs after each render, so the ref returns to the parent's
  // value even if the parent didn't accept a choice.
  useLayoutEffect(() => {
    selected.current = current
  })
  // A drag calls this on every movement, mostly with the index it already has. Ignoring repeats
  // gives one vibration and one `onChange` per stop: the indexes 1, 1, 2, 2, 3 from a start at 1
  // report only 2 and 3.
  const choose = useStableCallback((index: number) => {
    const option = options[index]
    if (disabled || !option || index === selected.current) return
    // Must be set before `onChange`, so that the next movement is compared with this stop even if
    // no render has happened yet.
    selected.current = index
    haptics.selection()
    onChange(option.value)
  })

  // Undefined only if `options` is empty. The return has to stay below the hooks, which must run
  // in the same order on every render.
  const option = options[current]
  if (!option) return null
  const Stops = options.length > MAX_DIAL_STOPS ? PillBar : Dial
  return (
    <View style={[styles.slider, disabled && styles.disabled]} testID={testID}>
      <Header {...props} option={option} />
      <Stops options={options} current={current} disabled={disabled} choose={choose} />
    </View>
  )
}

function Header({
  label,
  option,
  focused = false,
  onHeaderPress,
}: EffortSliderProps & { option: LabeledSettingValue }) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const translatedLabel = thinkingWords(option.value, option.label)
  // Built once, because the same content goes into either the button or the plain view below.
  const value = (
    <>
      {shouldWarnAboutEffort(option) && (
        <View style={styles.badge}>
          <AppText variant="captionMedium" tone="warning" numberOfLines={1}>
            {t('Uses limits faster')}
          </AppText>
        </View>
      )}
      <AppText variant={focused ? 'heading' : 'uiMedium'} tone="ink" numberOfLines={1}>
        {translatedLabel}
      </AppText>
    </>
  )
  return (
    <View style={styles.header}>
      <Icon name="effortDial" size={sizes.icon} color={colors.inkSecondary} />
      <AppText tone="ink" numberOfLines={1} style={styles.title}>
        {label ?? t('How hard to think')}
      </AppText>
      {onHeaderPress ? (
        <Pressable
          role="button"
          aria-label={translatedLabel}
          aria-expanded={focused}
          hitSlop={space.md}
          onPress={() => {
            haptics.selection()
            onHeaderPress()
          }}
          style={styles.value}
        >
          {value}
        </Pressable>
      ) : (
        <View style={styles.value}>{value}</View>
      )}
    </View>
  )
}

interface StopsProps {
  options: readonly LabeledSettingValue[]
  current: number
  disabled: boolean
  choose: (index: number) => void
}

interface EffortStopProps extends Pick<PressableProps, 'onPress' | 'disabled'> {
  label: string
  checked: boolean
  style: StyleProp<ViewStyle>
  children: ReactNode
}

/**
 * `rest` carries the press handler, the style and the children. A missing `disabled` is announced
 * as false.
 */
function EffortStop({ label, checked, disabled, ...rest }: EffortStopProps) {
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={checked}
      aria-disabled={disabled === true}
      disabled={disabled}
      {...rest}
    />
  )
}

function PillBar({ options, current, disabled, choose }: StopsProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View role="radiogroup" aria-label={t('How hard to think')} style={styles.pills} testID="effort-pill-bar">
      {options.map(({ value, label }, index) => {
        const translatedLabel = thinkingWords(value, label)
        const isCurrent = index === current
        return (
          <EffortStop
            key={value}
            label={translatedLabel}
            checked={isCurrent}
            disabled={disabled}
            onPress={() => choose(index)}
            style={[styles.pill, isCurrent && styles.currentPill]}
          >
            <AppText variant="secondary" tone={isCurrent ? 'panel' : 'ink'} numberOfLines={1}>
              {translatedLabel}
            </AppText>
          </EffortStop>
        )
      })}
    </View>
  )
}

/**
 * The stops are columns of equal width over a rail that is positioned absolutely. Taps arrive
 * through the stops and drags through the handlers on the surrounding view; both end in `choose`.
 */
function Dial({ options, current, disabled, choose }: StopsProps) {
  const t = useT()
  const styles = useStyles()
  const drag = useDialDrag(options.length, disabled, choose)
  // Half a column, so that the rail runs from the centre of the first dot to the centre of the
  // last. With 5 stops a column is 20% wide and the inset is 10%.
  const inset = `${100 / (2 * options.length)}%` as const
  // A percentage of the rail, not of the dial: index 2 of 5 stops gives 2 / 4, or 50%, which ends
  // at the third dot. A single stop would divide 0 by 0, so it gets a fixed 100.
  const filled = options.length > 1 ? (current / (options.length - 1)) * 100 : 100
  return (
    <View {...drag} role="radiogroup" aria-label={t('How hard to think')} style={styles.dial}>
      <View style={[styles.rail, { left: inset, right: inset }]}>
        <View style={[styles.fill, { width: `${filled}%` }]} />
      </View>
      {options.map(({ value, label }, index) => {
        const translatedLabel = thinkingWords(value, label)
        const isCurrent = index === current
        return (
          <EffortStop
            key={value}
            label={translatedLabel}
            checked={isCurrent}
            disabled={disabled}
            onPress={() => choose(index)}
            style={styles.stop}
          >
            <View style={styles.dotArea}>
              <View style={[styles.dot, index <= current && styles.reached, isCurrent && styles.thumb]} />
            </View>
            <AppText
              variant={isCurrent ? 'captionMedium' : 'caption'}
              tone={isCurrent ? 'ink' : 'inkSecondary'}
              numberOfLines={1}
            >
              {translatedLabel}
            </AppText>
          </EffortStop>
        )
      })}
    </View>
  )
}

/**
 * In points. A movement of exactly 6 is not yet a drag.
 */
const MIN_DRAG_DISTANCE = 6

/**
 * Lets the user drag along the slider. Only a horizontal movement counts as a drag. Taps are handled by the slider's
 * stops.
 */
function useDialDrag(count: number, disabled: boolean, choose: (index: number) => void) {
  const track = useRef<ViewHandle>(null)
  // Kept in a ref because the handlers read it between renders and a change needs no new render.
  // `width` is 0 until the first layout, `left` is null until the first measurement, and `start`
  // is where the touch was when the drag began.
  const geometry = useRef({ width: 0, left: null as number | null, start: 0 })
  // The result arrives in a callback. Until then, movements use the previous `left`, or the
  // distance travelled if there is none. An unusable result keeps the old value.
  const measure = () => {
    track.current?.measureInWindow(left => {
      if (Number.isFinite(left)) geometry.current.left = left
    })
  }
  // The horizontal part must also be the larger one: 10 across and 4 down is a drag, but 10 across
  // and 12 down is left to a surrounding list that scrolls.
  const isDrag = useStableCallback((dx: number, dy: number) => {
    return !disabled && Math.abs(dx) > MIN_DRAG_DISTANCE && Math.abs(dx) > Math.abs(dy)
  })
  // With a left edge of 20, a width of 300 and 5 stops, a finger at 170 is at 150 on the track,
  // which gives index 2. Without a known position, a start of 40 and a travel of 110 lead to the
  // same 150.
  const chooseNearest = useStableCallback((windowX: number, travel: number) => {
    // A reported 0 is accepted only after a movement to the left, since such a drag can really
    // reach the window's edge.
    const { left, start, width } = geometry.current
    // Some platforms report 0 instead of the position in the window. In that case, use the distance from the start of
    // the drag.
    const isKnown = left !== null && Number.isFinite(windowX) && (windowX > 0 || travel < 0)
    choose(effortIndexFromPosition(isKnown ? windowX - left : start + travel, width, count))
  })
  // The initializer runs once, so the same responder serves every render and a drag isn't
  // interrupted when a new choice renders the dial again. Its handlers must therefore not read
  // props directly, but go through the stable callbacks and the ref.
  const [responder] = useState(() =>
    PanResponder.create({
      // Claiming the touch at its start would keep taps from the stops. It is claimed only once it
      // has become a drag.
      onStartShouldSetPanResponder: () => false,
      onMoveShouldSetPanResponder: (_, { dx, dy }) => isDrag(dx, dy),
      onPanResponderGrant({ nativeEvent }) {
        geometry.current.start = Number.isFinite(nativeEvent.locationX) ? nativeEvent.locationX : 0
        // Measured again for each drag, because scrolling can move the dial in the window without
        // a new layout.
        measure()
      },
      // The choice follows the finger, so nothing is left to do on release.
      onPanResponderMove: (_, { moveX, dx }) => chooseNearest(moveX, dx),
      // Don't let a surrounding list take over the drag.
      onPanResponderTerminationRequest: () => false,
    }),
  )
  return {
    ref: track,
    ...responder.panHandlers,
    onLayout: ({ nativeEvent }: { nativeEvent: { layout: { width: number } } }) => {
      // A width of 0 would send every position to the first stop, so the last real width is kept.
      if (nativeEvent.layout.width > 0) geometry.current.width = nativeEvent.layout.width
      measure()
    },
  }
}

const DOT_SIZE = 8
const THUMB_SIZE = 20
/**
 * Leaves room for the thumb of 20. The rail's top is 28 / 2 - 1.5 = 12.5, which puts the middle of
 * its 3 points at 14, level with the dots.
 */
const DOT_AREA_HEIGHT = 28

const useStyles = themedStyles(colors => ({
  slider: { gap: space.lg },
  disabled: { opacity: 0.45 },
  header: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: sizes.icon },
  title: { flex: 1 },
  value: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  badge: {
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: withAlpha(colors.warning, 0.14),
  },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  pill: {
    justifyContent: 'center',
    minHeight: 36,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  currentPill: { backgroundColor: colors.ink },
  dial: { flexDirection: 'row' },
  rail: {
    position: 'absolute',
    top: DOT_AREA_HEIGHT / 2 - 1.5,
    height: 3,
    borderRadius: radii.pill,
    backgroundColor: colors.rail,
  },
  fill: { height: '100%', borderRadius: radii.pill, backgroundColor: colors.ink },
  stop: { flex: 1, alignItems: 'center', minHeight: sizes.touch, gap: space.xxs },
  dotArea: { height: DOT_AREA_HEIGHT, justifyContent: 'center' },
  dot: { width: DOT_SIZE, height: DOT_SIZE, borderRadius: radii.pill, backgroundColor: colors.faint },
  reached: { backgroundColor: colors.ink },
  thumb: {
    width: THUMB_SIZE,
    height: THUMB_SIZE,
    borderWidth: 4,
    borderColor: colors.panel,
    boxShadow: `0 0 0 1.5px ${colors.ink}`,
  },
}))
