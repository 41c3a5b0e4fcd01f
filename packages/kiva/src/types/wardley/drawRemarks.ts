// What people write onto a map: numbered annotations with their list, notes, and what speeds things up or slows them.
import { decodeAndEscape } from '../../drawing/escape.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { clampToRange } from '../../reading/config.ts'
import { outlinePath, path, rectAt } from '../../shapes/outlines.ts'
import { haloAttrs } from '../../svg/regions.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { NamedPoint, WardleyModel } from './model.ts'

/**
 * Writes the remarks as SVG strings, each function on its own and all against the same canvas.
 * Positions from the model go through `canvas.at` to become pixels, and the functions then report
 * to the canvas the bounds they cover, the places they take, or both. Only the annotation list
 * depends on other drawing: without a position of its own it goes under `below`, which the caller
 * has to supply.
 */
const PAPER = ' fill="var(--_bg)" stroke="var(--_l)"'
const HEADING = ' font-weight="var(--_hw)"'
const ARROW_LENGTH = 60
const ARROW_HEAD = 20
const SHAFT = 15
const HEAD = 23

/** Names keep off them. */
export function drawAnnotationMarks({ annotations }: WardleyModel, canvas: MapCanvas): string {
  const { smallSize } = canvas
  const marks = annotations.map(({ number, coordinates }) => {
    const label = canvas.layout(String(number), smallSize, 4000, BOLD)
    // The circle grows with the number but never gets smaller than 10. A label 12 wide still fits
    // that, and one 16 wide needs 12.
    const radius = Math.max(10, label.width / 2 + 4)
    const circles = coordinates.map(point => {
      const { x, y } = canvas.at(point)
      canvas.cover(x - radius, y - radius, x + radius, y + radius)
      canvas.places.take(x, y, 2 * radius, 2 * radius)
      const text = canvas.write(label, x, y, ` font-size="${smallSize}"${HEADING}`)
      return `<circle ${path`cx="${x}" cy="${y}" r="${radius}"`}${PAPER}/>${text}`
    })
    return `<g class="kiva-wardley-annotation" data-id="${number}">${circles.join('')}</g>`
  })
  return marks.join('')
}

export function drawAnnotationList(
  { annotations, annotationsBox }: WardleyModel,
  below: number,
  canvas: MapCanvas,
): string {
  // One text is enough to show the list, and then every annotation gets an entry.
  if (!annotations.some(({ text }) => text)) return ''
  const { width, height, labelSize, compact } = canvas
  const limit = compact ? Math.max(80, width - 20) : 320
  // `toSorted` copies, so the order in the model doesn't change.
  const entries = annotations
    .toSorted((a, b) => a.number - b.number)
    .map(({ number, text }) => canvas.layout(`${number}. ${text}`, labelSize, limit))
  // Room for 10 pixels left and right, and 7 above and below. The offsets of the texts further
  // down must match.
  const boxWidth = entries.reduce((widest, entry) => Math.max(widest, entry.width), 0) + 20
  const boxHeight = entries.reduce((sum, entry) => sum + entry.height, 0) + 14
  const wanted = annotationsBox && canvas.at(annotationsBox)
  // Keeps the box on the map: in a width of 600, a box 200 wide wanted at 550 moves to 400. A box
  // wider than the map starts at 0.
  const left = wanted ? clampToRange(wanted.x, 0, Math.max(0, width - boxWidth)) : 0
  const top = wanted ? clampToRange(wanted.y, 0, Math.max(0, height - boxHeight)) : below + 10
  canvas.cover(left, top, left + boxWidth, top + boxHeight)
  let y = top + 7
  const texts = entries.map(entry => {
    // Baseline of the entry's first line. It has to be taken before `y` moves on to the next
    // entry.
    const baseline = y + entry.lineHeight / 2 + 0.35 * labelSize
    y += entry.height
    return canvas.writeFromLeft(entry, left + 10, baseline, ` font-size="${labelSize}"`)
  })
  const attrs = ' fill="var(--_bg)" stroke="var(--_b)" style="rx:var(--_r)"'
  return `<g class="kiva-wardley-annotations">${rectAt(left, top, boxWidth, boxHeight, attrs)}${texts.join('')}</g>`
}

/** Names keep off them, but links don't. */
export function drawNotes({ notes }: WardleyModel, canvas: MapCanvas): string {
  const { width, labelSize } = canvas
  const font = ` font-size="${labelSize}"${HEADING}`
  const drawn = notes.map(note => {
    const { x, y } = canvas.at(note)
    const label = canvas.layout(note.text, labelSize, Math.min(360, 0.6 * width), BOLD)
    canvas.takeFromLeft(label, x, y)
    // The text is written twice, first as a halo in the background colour, so that the note stays
    // readable over lines.
    const halo = canvas.writeFromLeft(label, x, y, haloAttrs('var(--_bg)') + font)
    return halo + canvas.writeFromLeft(label, x, y, ` class="kiva-wardley-note"${font}`)
  })
  return drawn.join('')
}

export function drawAccelerator(
  accelerator: NamedPoint,
  kind: 'accelerator' | 'deaccelerator',
  canvas: MapCanvas,
): string {
  const { x, y } = canvas.at(accelerator)
  const isForward = kind === 'accelerator'
  // Both kinds fill the same 60 pixels to the right of `x`; only the direction differs. The name
  // can therefore be centred at the same place for both.
  const [tail, tip] = isForward ? [x, x + ARROW_LENGTH] : [x + ARROW_LENGTH, x]
  const base = isForward ? tip - ARROW_HEAD : tip + ARROW_HEAD
  // Goes along the top of the shaft, around the head and back. An accelerator at 100,50 gives
  // M100,35 H140 V27 L160,50 L140,73 V65 H100.
  const data = path`M${tail},${y - SHAFT}H${base}V${y - HEAD}L${tip},${y}L${base},${y + HEAD}V${y + SHAFT}H${tail}Z`
  canvas.cover(x, y - HEAD, x + ARROW_LENGTH, y + HEAD)
  const size = canvas.smallSize + 1
  const label = canvas.layout(accelerator.name, size, 160, BOLD)
  const name = canvas.write(label, x + ARROW_LENGTH / 2, y + HEAD + 12, ` font-size="${size}"${HEADING}`)
  const arrow = outlinePath(data, ' fill="var(--_s)" stroke="var(--_l)"')
  return `<g class="kiva-wardley-${kind}" data-id="${decodeAndEscape(accelerator.name)}">${arrow}${name}</g>`
}
