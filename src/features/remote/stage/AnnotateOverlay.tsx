// Lets the user draw on a frozen frame and write a note about it.
import { useSyncExternalStore } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { Polyline, Svg } from '@/platform/svg'
import { buildAnnotatedFrameUri } from '@/tarn/remote/control/annotatedFrame'
import type { Size } from '@/tarn/remote/control/remoteScreenGeometry'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import {
  centeredColumnStyle,
  maxContentWidths,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'
import { isLandscape, useIsShortWindow } from '@/ui/windowShape'
import { RemoteScreenOverlayButton } from './RemoteScreenOverlayButton'
import { RemoteScreenTextInput } from './RemoteScreenTextInput'
import type { AnnotationStroke, RemoteScreenGestures } from './remoteScreenGestures'

export interface AnnotatedScreenshot {
  /** The user's note, without spaces at its ends. Empty if the user wrote none. */
  note: string
  /** Data URI of the frame with the user's drawing, or of the original frame if nothing was drawn. */
  frameUri: string
}

interface AnnotateOverlayProps {
  stage: RemoteScreenGestures
  remoteSize: Size
  /** Data URI of the frozen frame, or null if there was none. */
  frame: string | null
  /** Reports how much of the stage the overlay covers at the bottom, in points. */
  onCoveredHeightChange: (points: number) => void
  /** Returns false if the picture wasn't accepted. The overlay then keeps the note. */
  onDone: (annotated: AnnotatedScreenshot) => boolean
  onCancel: () => void
}

export function AnnotateOverlay(props: AnnotateOverlayProps) {
  const { stage, remoteSize, frame, onCoveredHeightChange, onDone, onCancel } = props
  const t = useT()
  const styles = useStyles()
  const { brandCoral } = useColors()
  const { popover } = useElevation()
  const { bottom, left, right } = useSafeAreaInsets()
  const window = useWindowDimensions()
  // In landscape, the controls are in one row, because the picture needs the height.
  const isLandscapeWindow = isLandscape(window)
  const isShortPortrait = useIsShortWindow() && !isLandscapeWindow
  // Hide the hint where it would leave too little room for the note.
  const hasRoomForHint = isLandscapeWindow ? window.width >= MIN_WIDTH_FOR_HINT : !isShortPortrait
  const marginBottom = Math.max(bottom, space.lg)
  const [note, setNote] = useFieldDraft('screen note')
  const send = () => {
    if (!frame) return
    const { strokes, layout, zoom, pan } = stage.stateAtLargestSize()
    const view = { zoom, panX: pan.x, panY: pan.y }
    const frameUri = buildAnnotatedFrameUri(frame, strokes, layout, remoteSize, view, brandCoral)
    if (onDone({ note: note.trim(), frameUri })) setNote('')
  }
  return (
    <>
      <StrokeLines stage={stage} color={brandCoral} />
      <KeyboardAvoid
        behavior="padding"
        keyboardVerticalOffset={-bottom}
        style={[styles.place, { paddingHorizontal: Math.max(left, right, space.lg) }]}
      >
        <View
          onLayout={({ nativeEvent: { layout } }) => onCoveredHeightChange(layout.height + marginBottom)}
          style={[popover, styles.bar, isLandscapeWindow && styles.line, { marginBottom }]}
        >
          {hasRoomForHint && (
            <AppText variant="secondary" tone="inkSecondary" style={isLandscapeWindow && styles.hint}>
              {t('Circle what you want Tarn to notice')}
            </AppText>
          )}
          <RemoteScreenTextInput
            value={note}
            onChangeText={setNote}
            placeholder={t('Add a note for Tarn (optional)')}
            returnKeyType="done"
            style={isLandscapeWindow && styles.note}
          />
          <View style={styles.actions}>
            <RemoteScreenOverlayButton
              iconOnly={isShortPortrait}
              icon="refresh"
              label={t('Clear drawing')}
              onPress={stage.clearStrokes}
            />
            <RemoteScreenOverlayButton
              label={t('Cancel')}
              onPress={() => {
                setNote('')
                onCancel()
              }}
            />
            <RemoteScreenOverlayButton
              variant="primary"
              label={t('Send to Tarn')}
              disabled={!frame}
              onPress={send}
            />
          </View>
        </View>
      </KeyboardAvoid>
    </>
  )
}

const MIN_WIDTH_FOR_HINT = 740

function StrokeLines({ stage, color }: { stage: RemoteScreenGestures; color: string }) {
  const { layout, strokes } = useSyncExternalStore(stage.subscribe, stage.snapshot)
  if (layout.width <= 0 || layout.height <= 0) return null
  return (
    <Svg width={layout.width} height={layout.height} style={StyleSheet.absoluteFill} pointerEvents="none">
      {strokes.map(stroke => (
        <Polyline
          key={stroke.id}
          points={svgPoints(stroke)}
          fill="none"
          stroke={color}
          strokeWidth={4}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      ))}
    </Svg>
  )
}

function svgPoints({ points }: AnnotationStroke): string {
  const coordinates = points.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`)
  return (coordinates.length === 1 ? [...coordinates, ...coordinates] : coordinates).join(' ')
}

const useStyles = themedStyles(colors => ({
  place: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
  },
  bar: {
    ...centeredColumnStyle(maxContentWidths.page),
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.sheet,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  line: { flexDirection: 'row', alignItems: 'center', maxWidth: maxContentWidths.page * 2 },
  hint: { maxWidth: 130 },
  note: { flex: 1 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: space.md },
}))
