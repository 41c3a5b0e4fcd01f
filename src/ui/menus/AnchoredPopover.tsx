// A small card next to the control that opened it. A tap anywhere else closes the card.
import { type ReactNode, useState } from 'react'
import { Platform, type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { useKeyboardHeight } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { Backdrop } from '@/ui/sheets/Backdrop'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { useDelayedUnmount, useOpenAnimationProgress } from '@/ui/sheets/openTransition'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import { motion, RADIUS_CURVE, radii, themedStyles, useElevation } from '@/ui/theme/theme'
import {
  type AnchorRect,
  computePopoverPosition,
  POPOVER_DEFAULT_WIDTH,
  POPOVER_HEIGHT_ESTIMATE,
  type PopoverAlign,
  type PopoverPlacement,
} from './popoverPosition'

export { measureAnchor } from './measureAnchor'
export type { AnchorRect } from './popoverPosition'

/**
 * Optional overrides of the opening and closing animation. They have no effect while reduced
 * motion is on.
 */
interface PopoverMotion {
  /** Initial scale of the opening animation. Default 0.94. */
  enterScale?: number
  enterDuration?: number
  exitDuration?: number
}

/**
 * With reduced motion, the custom values are dropped: both directions take the same fade duration,
 * and a scale of 1 means that nothing grows. Otherwise each missing value gets its default.
 * Because of `??`, a duration of 0 counts as given and is kept.
 */
export function getPopoverMotionConfig(reduceMotion: boolean, custom: PopoverMotion = {}) {
  const fade = motion.reduceMotionFade
  return reduceMotion
    ? { enterDuration: fade, exitDuration: fade, fromScale: 1 }
    : {
        enterDuration: custom.enterDuration ?? motion.popoverEnter,
        exitDuration: custom.exitDuration ?? motion.popoverExit,
        fromScale: custom.enterScale ?? 0.94,
      }
}

/** The point of the card that stays in place while the card grows. */
type OriginEdge = 'center' | 'bottom-start' | 'bottom-center' | 'right-center'

/**
 * The card grows from its center, so it has to be shifted to keep another point in place. The values are fractions of
 * the width and height that are still missing.
 */
const ORIGIN_SHIFT: Record<OriginEdge, readonly [x: number, y: number]> = {
  center: [0, 0],
  'bottom-start': [-0.5, 0.5],
  'bottom-center': [0, 0.5],
  'right-center': [0.5, 0],
}

interface AnchoredPopoverProps extends PopoverMotion {
  open: boolean
  onClose: () => void
  /**
   * While this is null, the popover counts as closed, even if `open` is true.
   */
  anchor: AnchorRect | null
  /** Accessibility label in browsers. */
  label?: string
  children?: ReactNode
  preferredPlacement?: PopoverPlacement | 'auto'
  align?: PopoverAlign | 'auto'
  /**
   * The preferred width. The card gets narrower if the computed position allows less.
   */
  width?: number
  offset?: number
  edgePadding?: number
  dimBackdrop?: boolean
  /**
   * Replaces the theme's scrim color. It has an effect only together with `dimBackdrop`.
   */
  scrimColor?: string
  originEdge?: OriginEdge
  backdropLabel?: string
  /**
   * Comes last in the card's list of styles, after position and animation.
   */
  style?: StyleProp<ViewStyle>
  testID?: string
}

/**
 * Decides whether a card is mounted at all. `open` can turn false while `instanceKey` is still
 * set, so the card stays long enough to animate out and then reports `onExited`. A new key mounts
 * a new `PopoverCard`, which starts again with the estimated size instead of the size measured for
 * earlier content.
 */
export function AnchoredPopover(props: AnchoredPopoverProps) {
  const isOpen = props.open && props.anchor !== null
  const { instanceKey, onExited } = useDelayedUnmount(isOpen)
  return instanceKey === null ? null : (
    <PopoverCard key={instanceKey} {...props} open={isOpen} onExited={onExited} />
  )
}

/**
 * Places and animates one card. The first render uses an estimated size, `onLayout` then supplies
 * the real one, and the position is computed again from it.
 */
function PopoverCard({
  open,
  onExited,
  onClose: requestClose,
  anchor,
  label,
  children,
  preferredPlacement,
  align,
  width: preferredWidth = POPOVER_DEFAULT_WIDTH,
  offset,
  edgePadding,
  dimBackdrop = false,
  scrimColor,
  enterScale,
  enterDuration,
  exitDuration,
  originEdge = 'center',
  backdropLabel,
  style,
  testID,
}: AnchoredPopoverProps & { onExited: () => void }) {
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const insets = useSafeAreaInsets()
  const keyboardHeight = useKeyboardHeight()
  // On iOS, the keyboard stays open and covers part of the window. Android closes the keyboard when a window opens.
  const coveredHeight = Platform.OS === 'ios' ? keyboardHeight : 0
  const window = useWindowDimensions()
  const reduceMotion = useReduceMotion()
  const timing = getPopoverMotionConfig(reduceMotion, { enterScale, enterDuration, exitDuration })
  // The real size isn't known before the first layout, so the first position rests on the
  // preferred width and the estimated height.
  const [measuredSize, setMeasuredSize] = useState({ width: preferredWidth, height: POPOVER_HEIGHT_ESTIMATE })

  // The anchor can become null while the card is still closing. A point in the middle of the
  // window then stands in for it. The bottom inset is the larger of safe area and keyboard, not
  // their sum, because the keyboard also covers the safe area: 34 and 300 give 300, not 334.
  const position = computePopoverPosition({
    anchor: anchor ?? { x: window.width / 2, y: window.height / 2, width: 0, height: 0 },
    popoverWidth: measuredSize.width,
    popoverHeight: measuredSize.height,
    viewportWidth: window.width,
    viewportHeight: window.height,
    insets: { ...insets, bottom: Math.max(insets.bottom, coveredHeight) },
    preferredPlacement,
    align,
    offset,
    edgePadding,
  })
  // The width that is laid out, which the shift in `cardStyle` needs too.
  const width = Math.min(preferredWidth, position.maxWidth)

  const progress = useOpenAnimationProgress({ open, onExited, reduceMotion, ...timing })
  const { enterTranslateX, enterTranslateY } = position
  const [shiftX, shiftY] = ORIGIN_SHIFT[originEdge]
  // `value` is the progress from closed (0) to open (1). The shift makes up for the part of the
  // size that is still missing. With 'bottom-start', a width of 200 and a scale of 0.94, the card
  // lacks 12, so 6 at each side. Moving it by -0.5 * 12 = -6 puts its left edge back in place.
  // `scale` has to stay last in the list, or it would also shrink the translations.
  const cardStyle = useAnimatedStyle(() => {
    const value = progress.get()
    // Reduced motion leaves out the transform altogether, including the slide from the anchor, and
    // only fades.
    if (reduceMotion) return { opacity: value }
    const scale = timing.fromScale + (1 - timing.fromScale) * value
    return {
      opacity: value,
      transform: [
        { translateX: (1 - value) * enterTranslateX + (1 - scale) * shiftX * width },
        { translateY: (1 - value) * enterTranslateY + (1 - scale) * shiftY * measuredSize.height },
        { scale },
      ],
    }
  })
  // Uses the same progress as the card, so that both fade together.
  const scrimStyle = useAnimatedStyle(() => ({ opacity: progress.get() }))

  // The backdrop can still be pressed while the card animates out. The check keeps such a press
  // from asking the owner to close a second time.
  const onClose = () => {
    if (open) requestClose()
  }
  return (
    <ModalWindow label={label} isClosing={!open} onRequestClose={onClose}>
      {dimBackdrop && (
        <Animated.View
          pointerEvents="none"
          style={[
            StyleSheet.absoluteFill,
            styles.scrim,
            scrimColor ? { backgroundColor: scrimColor } : null,
            scrimStyle,
          ]}
        />
      )}
      <Backdrop label={backdropLabel ?? t('Close menu')} onPress={onClose} />
      <Animated.View
        accessibilityViewIsModal
        testID={testID}
        onLayout={({ nativeEvent: { layout } }) => {
          // An empty layout says nothing about the real size, and storing it would place the card
          // as if it had no extent.
          if (layout.width <= 0 || layout.height <= 0) return
          // Returning the same object lets React skip the update. A new object for an equal size
          // would cause another render after every layout event.
          setMeasuredSize(previousSize =>
            previousSize.width === layout.width && previousSize.height === layout.height
              ? previousSize
              : { width: layout.width, height: layout.height },
          )
        }}
        style={[
          styles.card,
          elevation.popover,
          {
            left: position.left,
            top: position.top,
            width,
            maxWidth: position.maxWidth,
            maxHeight: position.maxHeight,
          },
          cardStyle,
          style,
        ]}
      >
        <View style={styles.ground} />
        {children}
      </Animated.View>
    </ModalWindow>
  )
}

const useStyles = themedStyles(colors => ({
  scrim: { backgroundColor: colors.scrim },
  card: {
    position: 'absolute',
    overflow: 'hidden',
    backgroundColor: colors.popover,
    borderRadius: radii.popover,
    ...RADIUS_CURVE,
  },
  // An opaque layer below the translucent card. Without it, the text behind the card would show through.
  ground: { position: 'absolute', inset: 0, backgroundColor: colors.popoverSolid },
}))
