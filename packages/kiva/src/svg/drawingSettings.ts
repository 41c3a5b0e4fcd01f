// What every drawing begins with: how it measures, and the sizes that its caller may choose.
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'
import { createTextMeasurer } from '../text/createTextMeasurer.ts'

export interface DrawingSettings {
  measurer: TextMeasurer
  fontSize: number
  /** For labels beside the main ones, as at edges, axes and legends. */
  smallSize: number
  /** Around the whole drawing. */
  padding: number
}

export function resolveDrawingSettings(options: RenderOptions): DrawingSettings {
  const { fontSize = 16, padding = 8, fontFamily, fontFamilyMono } = options
  const measurer = options.measurer ?? createTextMeasurer(fontFamily, fontFamilyMono)
  return { measurer, fontSize, smallSize: Math.round(0.875 * fontSize), padding }
}
