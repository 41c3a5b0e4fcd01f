// Marks on a frame that stands still, and a note to go with them.
import { useSyncExternalStore } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeptText } from '@/features/sessions/keptFields'
import { useT } from '@/i18n'
import { Polyline, Svg } from '@/platform/svg'
import { buildAnnotatedFrameUri } from '@/tarn/remote/control/annotatedFrame'
import type { Size } from '@/tarn/remote/control/geometry'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { AppText } from '@/ui/text/AppText'
import {
  inMiddle,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
  useColors,
  useElevation,
  widths,
} from '@/ui/theme/theme'
import { isLandscape, useIsLow } from '@/ui/windowShape'
import { StageButton } from './StageButton'
import { StageField } from './StageField'
import type { StageGestures, Stroke } from './stageGestures'

export interface AnnotatedFrame {
  /** Trimmed; empty when none was written. */
  note: string
  /** The frame itself when nothing was drawn on it. */
  frameUri: string
}

interface AnnotateOverlayProps {
  stage: StageGestures
  remoteSize: Size
  /** The frame that stands still. */
  frame: string | null
  /** So much at the bottom of the stage it covers. */
  onCover: (points: number) => void
  /** False when nobody took it. */
  onDone: (annotated: AnnotatedFrame) => boolean
  onCancel: () => void
}

export function AnnotateOverlay(props: AnnotateOverlayProps) {
  const { stage, remoteSize, frame, onCover, onDone, onCancel } = props
  const t = useT()
  const styles = useStyles()
  const { brandCoral } = useColors()
  const { popover } = useElevation()
  const { bottom, left, right } = useSafeAreaInsets()
  const window = useWindowDimensions()
  // The picture needs what little height there is.
  const isTurned = isLandscape(window)
  const isLow = useIsLow() && !isTurned
  // Beside it on a small phone, nobody could read the note that is being written.
  const hasRoomForHint = isTurned ? window.width >= HINT_FROM : !isLow
  const marginBottom = Math.max(bottom, space.lg)
  const [note, setNote] = useKeptText('screen note')
  const send = () => {
    if (!frame) return
    const { strokes, layout, zoom, pan } = stage.atItsLargest()
    const view = { zoom, panX: pan.x, panY: pan.y }
    const frameUri = buildAnnotatedFrameUri(frame, strokes, layout, remoteSize, view, brandCoral)
    if (onDone({ note: note.trim(), frameUri })) setNote('')
  }
  return (
    <>
      <Strokes stage={stage} color={brandCoral} />
      <KeyboardAvoid
        behavior="padding"
        keyboardVerticalOffset={-bottom}
        style={[styles.place, { paddingHorizontal: Math.max(left, right, space.lg) }]}
      >
        <View
          onLayout={({ nativeEvent: { layout } }) => onCover(layout.height + marginBottom)}
          style={[popover, styles.bar, isTurned && styles.line, { marginBottom }]}
        >
          {hasRoomForHint && (
            <AppText variant="secondary" tone="inkSecondary" style={isTurned && styles.hint}>
              {t('Circle what you want Tarn to notice')}
            </AppText>
          )}
          <StageField
            value={note}
            onChangeText={setNote}
            placeholder={t('Add a note for Tarn (optional)')}
            returnKeyType="done"
            style={isTurned && styles.note}
          />
          <View style={styles.actions}>
            <StageButton
              bare={isLow}
              icon="refresh"
              label={t('Clear drawing')}
              onPress={stage.clearStrokes}
            />
            <StageButton
              label={t('Cancel')}
              onPress={() => {
                setNote('')
                onCancel()
              }}
            />
            <StageButton look="primary" label={t('Send to Tarn')} disabled={!frame} onPress={send} />
          </View>
        </View>
      </KeyboardAvoid>
    </>
  )
}

const HINT_FROM = 740

function Strokes({ stage, color }: { stage: StageGestures; color: string }) {
  const { layout, strokes } = useSyncExternalStore(stage.subscribe, stage.snapshot)
  if (layout.width <= 0 || layout.height <= 0) return null
  return (
    <Svg width={layout.width} height={layout.height} style={StyleSheet.absoluteFill} pointerEvents="none">
      {strokes.map(stroke => (
        <Polyline
          key={stroke.id}
          points={lineOf(stroke)}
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

function lineOf({ points }: Stroke): string {
  const places = points.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`)
  return (places.length === 1 ? [...places, ...places] : places).join(' ')
}

const useStyles = themedStyles(colors => ({
  place: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
  },
  bar: {
    ...inMiddle(widths.page),
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.sheet,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  line: { flexDirection: 'row', alignItems: 'center', maxWidth: widths.page * 2 },
  hint: { maxWidth: 130 },
  note: { flex: 1 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: space.md },
}))
