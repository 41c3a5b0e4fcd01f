// The axes of a map, with the stages of evolution below.
import type { DiagramConfig } from '../../contract/options.ts'
import { clampToRange, configSection, configValue } from '../../reading/config.ts'
import { path } from '../../shapes/outlines.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { WardleyModel } from './model.ts'

/**
 * Builds the SVG for the two axes, the dashed stage borders, an optional grid and the captions, in
 * pixels where the map spans 0 to `width` and 0 to `height`, with y growing downwards. While
 * writing, it also records on the shared canvas where texts and the axis line are. Stage names
 * come first, since the tallest decides how low the Evolution caption sits, and that caption gives
 * `bottom`.
 */
const STAGES = ['Genesis', 'Custom Built', 'Product', 'Commodity']
const STAGE_GAP = 8
const CAPTION_GAP = 6
const VISIBILITY_X = -16

/** `bottom` is where something may stand below the captions. */
export function drawFrame(
  { axes }: WardleyModel,
  config: DiagramConfig,
  canvas: MapCanvas,
): { svg: string; bottom: number } {
  const { width, height, labelSize } = canvas
  const names = axes.stages ?? STAGES
  // Custom boundaries count only if there is exactly one per stage. Otherwise all stages are
  // equally wide.
  const boundaries = axes.stageBoundaries?.length === names.length ? axes.stageBoundaries : undefined
  let lines = ''
  let stages = ''
  let start = 0
  let axisBottom = height
  for (const [index, name] of names.entries()) {
    // The right end of the stage as a share of the width. Four stages without boundaries end at
    // 0.25, 0.5, 0.75 and 1.
    const end = boundaries ? clampToRange(boundaries[index]!, 0, 1) : (index + 1) / names.length
    if (index > 0)
      lines += `<path class="kiva-wardley-stage" d="${path`M${start * width},0V${height}`}" stroke="var(--_b)" stroke-dasharray="4 4"/>`
    const label = canvas.layout(name, labelSize, Math.max(48, Math.abs(end - start) * width - 12))
    const top = height + STAGE_GAP
    const attrs = ` class="kiva-wardley-stage-label" font-size="${labelSize}" fill="var(--_m)"`
    const [x, y] = [((start + end) / 2) * width, top + label.height / 2]
    canvas.places.take(x, y, label.width, label.height)
    stages += canvas.write(label, x, y, attrs)
    axisBottom = Math.max(axisBottom, top + label.height)
    start = end
  }
  if (configValue(configSection(config, 'wardley-beta'), 'showGrid') === true)
    for (const part of [1 / 4, 2 / 4, 3 / 4]) {
      const data = path`M${width * part},0V${height}M0,${height * part}H${width}`
      lines += `<path class="kiva-wardley-grid" d="${data}" stroke="var(--_b)" stroke-dasharray="2 6"/>`
    }
  // One polyline down the left edge and along the bottom, as flat x, y pairs.
  canvas.lines.push([0, 0, 0, height, width, height])
  lines += `<path class="kiva-wardley-axis" d="${path`M0,0V${height}H${width}`}" stroke="var(--_l)"/>`

  const caption = ` class="kiva-wardley-axis-label" font-size="${labelSize}" font-weight="var(--_hw)"`
  const evolution = canvas.layout('Evolution', labelSize)
  const visibility = canvas.layout('Visibility', labelSize)
  const captionTop = axisBottom + CAPTION_GAP
  const turned = `${caption} transform="${path`rotate(-90 ${VISIBILITY_X} ${height / 2})`}"`
  // Height and width are swapped because the caption is turned by 90 degrees around its own
  // centre.
  canvas.places.take(VISIBILITY_X, height / 2, visibility.height, visibility.width)
  canvas.cover(VISIBILITY_X - visibility.height / 2, 0, 0, 0)
  const captions =
    canvas.write(evolution, width / 2, captionTop + evolution.height / 2, caption) +
    writeLabelText(visibility, VISIBILITY_X, height / 2, turned)
  return {
    svg: `<g class="kiva-wardley-frame" fill="none">${lines}</g>${stages}${captions}`,
    bottom: captionTop + evolution.height,
  }
}
