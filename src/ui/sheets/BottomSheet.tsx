// The sheet for all half-height panels of the app. It can't close itself: it calls `onClose`, and the component that
// renders it sets `open`.
import { type ReactNode, useRef, useState } from 'react'
import {
  Pressable,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { PanGestureArea } from '@/platform/pan'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { AppText } from '@/ui/text/AppText'
import {
  centeredColumnStyle,
  maxContentWidths,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useElevation,
} from '@/ui/theme/theme'
import { Backdrop } from './Backdrop'
import { ModalWindow } from './ModalWindow'
import { useDelayedUnmount } from './openTransition'
import { SheetBackHandlerContext } from './sheetBackHandler'
import {
  ExpandSheetOnScroll,
  SheetExpansionContext,
  type SheetExpansionControls,
  shouldScrollExpandSheet,
} from './sheetExpansion'
import { useAnimatedSheetPanel } from './useAnimatedSheetPanel'

export { useBottomSheetScroll } from './sheetExpansion'

/** Two fractions of the window's height: the initial height of the sheet, and its expanded height. */
export type SheetDetents = readonly [collapsed: number, expanded: number]

export interface BottomSheetProps {
  open: boolean
  /**
   * Called when the user presses the backdrop, drags the sheet down, or uses the system's back action. The owner then
   * sets `open` to false.
   */
  onClose: () => void
  title?: string
  /** Accessibility label in browsers. Default: the title. */
  label?: string
  /** Replaces the standard header. */
  header?: ReactNode
  /**
   * This and `headerRight` are ignored if `header` is set.
   */
  headerLeft?: ReactNode
  headerRight?: ReactNode
  children?: ReactNode
  /** Default: "85%" of the window. Ignored if there are `detents`. */
  maxHeight?: number | `${number}%`
  showHandle?: boolean
  /**
   * With false, only presses on the backdrop stop closing the sheet. The system's back action
   * still does.
   */
  dismissOnBackdrop?: boolean
  enableDragToDismiss?: boolean
  keyboardAware?: boolean
  backdropLabel?: string
  style?: StyleProp<ViewStyle>
  /**
   * If set, the handle becomes a button that switches between the two heights.
   */
  detents?: SheetDetents
  /**
   * With false, scrolling the content no longer expands the sheet, but the handle still can.
   */
  scrollToExpand?: boolean
  testID?: string
}

export function BottomSheet(props: BottomSheetProps) {
  // The panel must outlive `open`, or there would be no closing animation. It's removed when
  // `instanceKey` becomes null, and a different key mounts a fresh panel without the remembered
  // content of the previous one.
  const { instanceKey, onExited } = useDelayedUnmount(props.open)
  return instanceKey === null ? null : <Panel key={instanceKey} {...props} onExited={onExited} />
}

/**
 * Used if the reported window height isn't a finite number, which would otherwise spread into
 * every height calculated from it.
 */
const FALLBACK_WINDOW_HEIGHT = 844

/**
 * Minimum height, in points, of a sheet whose height is given in percent. On a phone in landscape, a percentage could
 * leave room only for the buttons, and none for the text above them.
 */
const MIN_PERCENT_HEIGHT = 360

/**
 * Numbers pass through unchanged, without the minimum. `parseFloat` ignores the percent sign:
 * "85%" of 844 gives 717.4, while "85%" of 390 gives 331.5 and is raised to 360.
 */
const inPoints = (height: number | `${number}%`, windowHeight: number) =>
  typeof height === 'number'
    ? height
    : Math.max(MIN_PERCENT_HEIGHT, (windowHeight * Number.parseFloat(height)) / 100)

interface PanelProps extends BottomSheetProps {
  onExited: () => void
}

function Panel(latestProps: PanelProps) {
  // While the sheet closes, it still shows its last content, which the owner may already have cleared.
  const [lastOpenProps, setLastOpenProps] = useState(latestProps)
  // Setting state during rendering makes React render this component again at once with the same
  // props object. The comparison is then equal, which ends the loop. While closing, nothing is
  // stored, so the last open props survive.
  if (latestProps.open && lastOpenProps !== latestProps) setLastOpenProps(latestProps)
  // These two must come from the latest props. The remembered props still say `open: true` while
  // the sheet closes.
  const { open, onExited } = latestProps
  const displayedProps = open ? latestProps : lastOpenProps
  const {
    onClose: requestClose,
    label,
    children,
    maxHeight = '85%',
    showHandle = true,
    dismissOnBackdrop = true,
    enableDragToDismiss = true,
    keyboardAware = true,
    backdropLabel,
    style,
    detents,
    scrollToExpand = true,
    testID,
  } = displayedProps
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const insets = useSafeAreaInsets()
  const window = useWindowDimensions()
  const windowHeight = Number.isFinite(window.height) ? window.height : FALLBACK_WINDOW_HEIGHT
  const bottomInset = Math.max(insets.bottom, 0)
  // Whole points for both positions: with a window of 844, the detents 0.5 and 0.9 become 422 and
  // 760. Null means that the sheet has a single height, and the code below uses it to tell the two
  // kinds apart.
  const heights = detents
    ? ([Math.round(windowHeight * detents[0]), Math.round(windowHeight * detents[1])] as const)
    : null

  // Ignore further requests while the sheet is already closing.
  const onClose = () => {
    // `open` is the owner's latest value. If the owner ignores a request and leaves it true, the
    // sheet stays and the next request is passed on again.
    if (open) requestClose()
  }
  // Shared through a context that surrounds only the header, so content further down can't reach
  // it. A function stored here replaces closing as the reaction to the back action; null restores
  // the default. As a ref, it's read at the time of the action and causes no render.
  const backHandler = useRef<(() => void) | null>(null)
  // Runs the movement of the sheet and returns its animated styles, the drag gesture and `goTo`.
  // With detents, the expanded height is also the maximum, so `maxHeight` has no effect.
  const panel = useAnimatedSheetPanel({
    open,
    onClose,
    onExited,
    heights,
    maxHeight: heights ? heights[1] : inPoints(maxHeight, windowHeight),
    windowHeight,
    topInset: insets.top,
    bottomInset,
    followsKeyboard: keyboardAware,
    draggable: enableDragToDismiss,
  })
  // Rebuilt on each render, so that `expanded` and the callbacks belong to the same state.
  // Components that read the context therefore render along with the panel.
  const expansionControls: SheetExpansionControls = {
    hasDetents: heights !== null,
    expanded: panel.expanded,
    expandToFull: () => panel.goTo(true),
    collapseToHalf: () => panel.goTo(false),
    // Scrolling can only expand the sheet here, never collapse it.
    onScroll: event => {
      if (scrollToExpand && shouldScrollExpandSheet(event, panel.expanded)) panel.goTo(true)
    },
  }

  // Later siblings lie on top: the scrim, then the backdrop, then the panel, so a press on the
  // panel doesn't reach the backdrop. Only the handle and the header are inside the drag area,
  // which leaves vertical movement over the content to scrolling. The error boundary wraps just
  // the children, so the header with its buttons stays usable if they fail to render. The caller's
  // `style` comes last and can override even the animated styles.
  return (
    <ModalWindow
      label={label ?? displayedProps.title}
      isClosing={!open}
      onRequestClose={() => (open && backHandler.current ? backHandler.current() : onClose())}
    >
      <Animated.View pointerEvents="none" style={[StyleSheet.absoluteFill, styles.scrim, panel.scrimStyle]} />
      <Backdrop label={backdropLabel ?? t('Close')} disabled={!dismissOnBackdrop} onPress={onClose} />
      <Animated.View
        accessibilityViewIsModal
        testID={testID}
        onLayout={event => panel.onPanelLayout(event.nativeEvent.layout.height)}
        style={[
          styles.panel,
          elevation.sheet,
          styles.edge,
          { paddingBottom: bottomInset },
          panel.panelStyle,
          style,
        ]}
      >
        <PanGestureArea pan={panel.drag}>
          {showHandle && (
            <Handle
              isToggle={heights !== null}
              expanded={panel.expanded}
              onToggle={() => panel.goTo(!panel.expanded)}
              testID={heights && testID ? `${testID}-handle` : undefined}
            />
          )}
          <SheetBackHandlerContext value={backHandler}>
            <SheetHeader {...displayedProps} />
          </SheetBackHandlerContext>
        </PanGestureArea>
        <SheetExpansionContext value={expansionControls}>
          <RowErrorBoundary style={styles.fault}>
            {heights && scrollToExpand ? (
              <ExpandSheetOnScroll scroll={expansionControls}>{children}</ExpandSheetOnScroll>
            ) : (
              children
            )}
          </RowErrorBoundary>
        </SheetExpansionContext>
      </Animated.View>
    </ModalWindow>
  )
}

interface HandleProps {
  isToggle: boolean
  expanded: boolean
  onToggle: () => void
  testID?: string
}

function Handle({ isToggle, expanded, onToggle, testID }: HandleProps) {
  const t = useT()
  const styles = useStyles()
  const bar = <View style={styles.bar} />
  // With a single height there is nothing to switch, so the bar is no button and screen readers
  // aren't offered one.
  if (!isToggle) return <View style={styles.handle}>{bar}</View>
  // The label names what a press will do, not the current state.
  return (
    <Pressable
      style={styles.handle}
      hitSlop={10}
      accessibilityRole="button"
      accessibilityLabel={expanded ? t('Show less') : t('Show more')}
      onPress={onToggle}
      testID={testID}
    >
      {bar}
    </Pressable>
  )
}

type SheetHeaderProps = Pick<BottomSheetProps, 'title' | 'header' | 'headerLeft' | 'headerRight'>

/**
 * A custom `header` wins over everything else. An empty title counts as none, and without a title
 * and side content the header takes up no height.
 */
function SheetHeader({ title, header, headerLeft, headerRight }: SheetHeaderProps) {
  const styles = useStyles()
  if (header) return header
  if (!title && !headerLeft && !headerRight) return null
  // Both side slots keep a minimum width even when empty, so a title next to a single small button
  // stays centered. Without a title, the filler takes its place and keeps the right slot at the
  // edge.
  return (
    <View style={styles.header}>
      <View style={styles.leftSlot}>{headerLeft}</View>
      {title ? (
        <AppText
          variant="heading"
          tone="ink"
          style={styles.title}
          numberOfLines={2}
          accessibilityRole="header"
        >
          {title}
        </AppText>
      ) : (
        <View style={styles.filler} />
      )}
      <View style={styles.rightSlot}>{headerRight}</View>
    </View>
  )
}

/**
 * `overflow: 'hidden'` clips the content to the rounded corners of the panel. `edge` is separate
 * because it's applied after the elevation, so its top border wins over one set there.
 */
const useStyles = themedStyles(colors => ({
  scrim: { backgroundColor: colors.scrim },
  panel: {
    position: 'absolute',
    bottom: 0,
    // On a tablet or a phone in landscape, the sheet is centered, with a width that is comfortable to read.
    ...centeredColumnStyle(maxContentWidths.page),
    overflow: 'hidden',
    backgroundColor: colors.sheet,
    borderTopLeftRadius: radii.sheet,
    borderTopRightRadius: radii.sheet,
    ...RADIUS_CURVE,
  },
  edge: { borderTopWidth: 1, borderTopColor: colors.hairline },
  handle: { minHeight: 20, alignItems: 'center', paddingTop: space.md, paddingBottom: space.xs },
  bar: { width: 36, height: 4, borderRadius: radii.pill, backgroundColor: colors.inkHint },
  header: {
    minHeight: sizes.row,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingBottom: space.xs,
  },
  leftSlot: { minWidth: sizes.touch, alignItems: 'flex-start', justifyContent: 'center' },
  rightSlot: { minWidth: sizes.touch, alignItems: 'flex-end', justifyContent: 'center' },
  title: { flex: 1, textAlign: 'center' },
  filler: { flex: 1 },
  fault: { paddingHorizontal: space.xl },
}))
