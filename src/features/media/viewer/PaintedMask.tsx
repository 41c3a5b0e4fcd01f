// Shows the mask on an image, including the stroke that is being painted. Covers the image and is clipped at its edges.
import { memo, useSyncExternalStore } from 'react'
import { StyleSheet, View } from 'react-native'
import { Path, Svg } from '@/platform/svg'
import type { MaskBrush } from '@/tarn/media/edits/maskBrush'
import { MASK_VIEWBOX_WIDTH, type MaskStroke, strokeToSvgPath } from '@/tarn/media/edits/maskStrokes'

const MASK_COLOR = 'rgb(240, 113, 86)'
/**
 * Finished strokes each get this opacity, so two that cross look denser there: 1 - 0.52 × 0.52,
 * about 0.73. The current stroke gets it once, for the whole layer.
 */
const MASK_OPACITY = 0.48

interface PaintedMaskProps {
  strokes: readonly MaskStroke[]
  brush: MaskBrush
  /** The image's height divided by its width. */
  ratio: number
}

export function PaintedMask({ strokes, brush, ratio }: PaintedMaskProps) {
  return (
    <View style={styles.over}>
      <FinishedStrokes strokes={strokes} ratio={ratio} />
      {/* Blend the pieces of the current stroke as one layer. Otherwise their overlaps would be more opaque. */}
      <View style={[styles.over, { opacity: MASK_OPACITY }]} needsOffscreenAlphaCompositing>
        <FinishedPieces brush={brush} ratio={ratio} />
        <StrokeTip brush={brush} ratio={ratio} />
      </View>
    </View>
  )
}

/**
 * Has no subscription to the brush, so `memo` keeps it from rendering again while the user paints.
 * A finished stroke shows up only if `strokes` is a new array.
 */
const FinishedStrokes = memo(function FinishedStrokes({
  strokes,
  ratio,
}: Pick<PaintedMaskProps, 'strokes' | 'ratio'>) {
  if (strokes.length === 0) return null
  return (
    <MaskSvg ratio={ratio}>
      {strokes.map(stroke => (
        <StrokePath
          key={stroke.id}
          path={strokeToSvgPath(stroke)}
          size={stroke.size}
          opacity={MASK_OPACITY}
        />
      ))}
    </MaskSvg>
  )
})

type CurrentStrokeProps = Pick<PaintedMaskProps, 'brush' | 'ratio'>

/**
 * One shared array, because `useSyncExternalStore` compares snapshots by identity. A new `[]` on
 * each read would look like a change every time and render without end.
 */
const NO_PIECES: readonly string[] = []

function FinishedPieces({ brush, ratio }: CurrentStrokeProps) {
  // Selects only the pieces, so a change of the tip causes no render here as long as the brush
  // keeps the same array.
  const read = () => brush.snapshot()?.pieces ?? NO_PIECES
  const pieces = useSyncExternalStore(brush.subscribe, read, read)
  // The 0 is never drawn: without a snapshot there are no pieces either, and the component returns
  // null.
  const size = brush.snapshot()?.size ?? 0
  if (pieces.length === 0) return null
  return (
    <MaskSvg ratio={ratio}>
      {pieces.map(path => (
        <StrokePath key={path} path={path} size={size} />
      ))}
    </MaskSvg>
  )
}

/**
 * Follows the whole snapshot, so this small component takes the frequent updates instead of the
 * pieces.
 */
function StrokeTip({ brush, ratio }: CurrentStrokeProps) {
  const stroke = useSyncExternalStore(brush.subscribe, brush.snapshot, brush.snapshot)
  if (!stroke) return null
  return (
    <MaskSvg ratio={ratio}>
      <StrokePath path={stroke.tip} size={stroke.size} />
    </MaskSvg>
  )
}

/**
 * Both axes use the same unit, a fraction of the image's width. With a ratio of 0.75, the view box
 * is three quarters as high as it is wide.
 */
function MaskSvg({ ratio, children }: { ratio: number; children: React.ReactNode }) {
  return (
    <Svg
      style={styles.over}
      width="100%"
      height="100%"
      viewBox={`0 0 ${MASK_VIEWBOX_WIDTH} ${MASK_VIEWBOX_WIDTH * ratio}`}
    >
      {children}
    </Svg>
  )
}

const StrokePath = memo(function StrokePath({
  path,
  size,
  opacity,
}: {
  path: string
  /**
   * A fraction of the image's width, as `MaskCanvas` calculates it: a brush of 40 on an image 400
   * wide is 0.1.
   */
  size: number
  /**
   * Left out for the current stroke, whose layer is already translucent.
   */
  opacity?: number
}) {
  return (
    <Path
      d={path}
      fill="none"
      stroke={MASK_COLOR}
      strokeOpacity={opacity}
      strokeWidth={size * MASK_VIEWBOX_WIDTH}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  )
})

const styles = StyleSheet.create({
  over: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    bottom: 0,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
})
