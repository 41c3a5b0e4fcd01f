// The text measurer and the sizes that all drawings use.
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'
import { createTextMeasurer } from '../text/createTextMeasurer.ts'

export interface DrawingSettings {
  measurer: TextMeasurer
  fontSize: number
  /** Font size of secondary labels, such as those of edges, axes and legends. */
  smallSize: number
  /** Space around the complete drawing. */
  padding: number
}

export function resolveDrawingSettings(options: RenderOptions): DrawingSettings {
  const { fontSize = 16, padding = 8, fontFamily, fontFamilyMono } = options
  const measurer = options.measurer ?? createTextMeasurer(fontFamily, fontFamilyMono)
  return { measurer, fontSize, smallSize: Math.round(0.875 * fontSize), padding }
}
