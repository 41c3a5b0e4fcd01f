// Receives the touches while the user paints on an image, and passes their position on the image to the brush.
import { StyleSheet } from 'react-native'
import { scheduleOnRN } from '@/platform/motion'
import { SingleTouchArea } from '@/platform/singleTouchArea'
import type { MaskBrush } from '@/tarn/media/edits/maskBrush'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { useStableCallback } from '@/ui/useStableCallback'
import type { Rect, Size } from './imagePlacement'

const MIN_BRUSH_DIAMETER = 4

interface MaskCanvasProps {
  viewerSize: Size
  /** Position and size of the image in the viewer. */
  pictureRect: Rect
  /** The diameter of the brush, as a fraction of the viewer's shorter side. */
  brushSize: number
  brush: MaskBrush
  onStroke: (stroke: MaskStroke) => void
}

export function MaskCanvas({ viewerSize, pictureRect, brushSize, brush, onStroke }: MaskCanvasProps) {
  /**
   * Converts the position of a touch to a position on the image, in fractions of the image's width. A touch outside the
   * viewer counts as a touch at its edge.
   */
  const toPicturePoint = (x: number, y: number) => ({
    x: (Math.min(Math.max(x, 0), viewerSize.width) - pictureRect.left) / pictureRect.width,
    y: (Math.min(Math.max(y, 0), viewerSize.height) - pictureRect.top) / pictureRect.width,
  })
  const startStroke = useStableCallback((x: number, y: number) => {
    const brushDiameter = Math.max(
      MIN_BRUSH_DIAMETER,
      brushSize * Math.min(viewerSize.width, viewerSize.height),
    )
    brush.startStroke(brushDiameter / pictureRect.width, toPicturePoint(x, y))
  })
  const extendStroke = useStableCallback((x: number, y: number) => brush.extendStroke(toPicturePoint(x, y)))
  const finishStroke = useStableCallback(() => {
    const stroke = brush.finishStroke()
    if (stroke) onStroke(stroke)
  })
  return (
    <SingleTouchArea
      style={StyleSheet.absoluteFill}
      handlers={{
        onDown: (x, y) => {
          'worklet'
          scheduleOnRN(startStroke, x, y)
        },
        onMove: (x, y) => {
          'worklet'
          scheduleOnRN(extendStroke, x, y)
        },
        onUp: () => {
          'worklet'
          scheduleOnRN(finishStroke)
        },
        // If the system interrupts the touch, the stroke up to that point is kept.
        onCancel: () => {
          'worklet'
          scheduleOnRN(finishStroke)
        },
      }}
    />
  )
}
