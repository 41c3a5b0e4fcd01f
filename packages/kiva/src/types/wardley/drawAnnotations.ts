// Draws numbered annotations and their list, notes, and the arrows of accelerators and deaccelerators.
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { clampToRange } from '../../reading/config.ts'
import { formatSvgNumbers, pathElement, rectElement } from '../../shapes/shapeSvgElements.ts'
import { textHaloAttrs } from '../../svg/edgeAndTitleContrast.ts'
import type { WardleyMapCanvas } from './mapCanvas.ts'
import type { NamedMapPoint, WardleyModel } from './wardleyModel.ts'

const CIRCLE_ATTRS = ' fill="var(--_bg)" stroke="var(--_l)"'
const BOLD_ATTRS = ' font-weight="var(--_hw)"'
const ARROW_LENGTH = 60
const ARROW_HEAD_LENGTH = 20
const HALF_SHAFT_HEIGHT = 15
const HALF_HEAD_HEIGHT = 23

/**
 * Draws the numbers of the annotations in circles, and reserves their areas, so that names of components don't cover
 * them.
 */
export function annotationNumbersToSvg({ annotations }: WardleyModel, canvas: WardleyMapCanvas): string {
  const { smallSize } = canvas
  const marks = annotations.map(({ number, coordinates }) => {
    const label = canvas.layoutText(String(number), smallSize, 4000, BOLD_BIT)
    const radius = Math.max(10, label.width / 2 + 4)
    const circles = coordinates.map(point => {
      const { x, y } = canvas.toPixels(point)
      canvas.extendDrawingBounds(x - radius, y - radius, x + radius, y + radius)
      canvas.occupiedAreas.add(x, y, 2 * radius, 2 * radius)
      const text = canvas.centeredTextToSvg(label, x, y, ` font-size="${smallSize}"${BOLD_ATTRS}`)
      return `<circle ${formatSvgNumbers`cx="${x}" cy="${y}" r="${radius}"`}${CIRCLE_ATTRS}/>${text}`
    })
    return `<g class="kiva-wardley-annotation" data-id="${number}">${circles.join('')}</g>`
  })
  return marks.join('')
}

/**
 * Draws the list of annotations at its configured position, and reserves its area there. If it would cover something,
 * or has no configured position, it is placed below the map.
 */
export function drawAnnotationList(
  { annotations, annotationsBox }: WardleyModel,
  frameBottom: number,
  canvas: WardleyMapCanvas,
): string {
  if (!annotations.some(({ text }) => text)) return ''
  const { width, height, labelSize, compact } = canvas
  const limit = compact ? Math.max(80, width - 20) : 320
  const entries = annotations
    .toSorted((a, b) => a.number - b.number)
    .map(({ number, text }) => canvas.layoutText(`${number}. ${text}`, labelSize, limit))
  const boxWidth = entries.reduce((max, entry) => Math.max(max, entry.width), 0) + 20
  const boxHeight = entries.reduce((sum, entry) => sum + entry.height, 0) + 14
  let [left, top] = [0, frameBottom + 10]
  if (annotationsBox) {
    const { x, y } = canvas.toPixels(annotationsBox)
    const insideLeft = clampToRange(x, 0, Math.max(0, width - boxWidth))
    const insideTop = clampToRange(y, 0, Math.max(0, height - boxHeight))
    const area = [insideLeft + boxWidth / 2, insideTop + boxHeight / 2, boxWidth, boxHeight] as const
    if (canvas.occupiedAreas.isAreaFree(...area)) {
      canvas.occupiedAreas.add(...area)
      ;[left, top] = [insideLeft, insideTop]
    }
  }
  canvas.extendDrawingBounds(left, top, left + boxWidth, top + boxHeight)
  let y = top + 7
  const texts = entries.map(entry => {
    const baseline = y + entry.lineHeight / 2 + 0.35 * labelSize
    y += entry.height
    return canvas.leftAlignedTextToSvg(entry, left + 10, baseline, ` font-size="${labelSize}"`)
  })
  const attrs = ' fill="var(--_bg)" stroke="var(--_b)" style="rx:var(--_r)"'
  return `<g class="kiva-wardley-annotations">${rectElement(left, top, boxWidth, boxHeight, attrs)}${texts.join('')}</g>`
}

/**
 * Draws the notes, and reserves their areas, so that names of components don't cover them. Links can still cross notes.
 */
export function wardleyNotesToSvg({ notes }: WardleyModel, canvas: WardleyMapCanvas): string {
  const { width, labelSize } = canvas
  const font = ` font-size="${labelSize}"${BOLD_ATTRS}`
  const elements = notes.map(note => {
    const { x, y } = canvas.toPixels(note)
    const label = canvas.layoutText(note.text, labelSize, Math.min(360, 0.6 * width), BOLD_BIT)
    canvas.reserveTextArea(label, x, y)
    const halo = canvas.leftAlignedTextToSvg(label, x, y, textHaloAttrs('var(--_bg)') + font)
    return halo + canvas.leftAlignedTextToSvg(label, x, y, ` class="kiva-wardley-note"${font}`)
  })
  return elements.join('')
}

/** Draws a large arrow with its name below, and reserves both areas, so that no other text is placed there. */
export function drawAccelerator(
  accelerator: NamedMapPoint,
  kind: 'accelerator' | 'deaccelerator',
  canvas: WardleyMapCanvas,
): string {
  const { x, y } = canvas.toPixels(accelerator)
  const isForward = kind === 'accelerator'
  const [tail, tip] = isForward ? [x, x + ARROW_LENGTH] : [x + ARROW_LENGTH, x]
  const base = isForward ? tip - ARROW_HEAD_LENGTH : tip + ARROW_HEAD_LENGTH
  const data = formatSvgNumbers`M${tail},${y - HALF_SHAFT_HEIGHT}H${base}V${y - HALF_HEAD_HEIGHT}L${tip},${y}L${base},${y + HALF_HEAD_HEIGHT}V${y + HALF_SHAFT_HEIGHT}H${tail}Z`
  canvas.extendDrawingBounds(x, y - HALF_HEAD_HEIGHT, x + ARROW_LENGTH, y + HALF_HEAD_HEIGHT)
  const size = canvas.smallSize + 1
  const label = canvas.layoutText(accelerator.name, size, 160, BOLD_BIT)
  const [middle, nameY] = [x + ARROW_LENGTH / 2, y + HALF_HEAD_HEIGHT + 12]
  const font = ` font-size="${size}"${BOLD_ATTRS}`
  // The halo interrupts links, but would also hide a component behind the name.
  const halo = canvas.occupiedAreas.isAreaFree(middle, nameY, label.width, label.height)
    ? canvas.centeredTextToSvg(label, middle, nameY, textHaloAttrs('var(--_bg)') + font)
    : ''
  const name = halo + canvas.centeredTextToSvg(label, middle, nameY, font)
  canvas.occupiedAreas.add(middle, y, ARROW_LENGTH, 2 * HALF_HEAD_HEIGHT)
  canvas.occupiedAreas.add(middle, nameY, label.width, label.height)
  const arrow = pathElement(data, ' fill="var(--_s)" stroke="var(--_l)"')
  return `<g class="kiva-wardley-${kind}" data-id="${decodeAndEscape(accelerator.name)}">${arrow}${name}</g>`
}
