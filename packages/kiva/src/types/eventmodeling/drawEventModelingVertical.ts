// Draws an event model from top to bottom. Each frame, a step of the model, has the name of its swimlane above it.
// Arrows that skip frames run along the right side.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { BOLD_BIT, MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { rewrapLabel, wrapTextByChars } from '../../text/fitTextToWidth.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { EmBox, EmRelation, EventModelingModel } from './eventModel.ts'
import {
  BOX_PADDING_X,
  BOX_PADDING_Y,
  createAnnotations,
  eventBoxAttrs,
  GAP_ABOVE_ANNOTATION,
  GAP_BELOW_BOX_NAME,
  GAP_BELOW_TITLE,
  plainTextLines,
  writeAnnotation,
  writeArrow,
  writeBoxBackground,
  writeTextLines,
} from './writeEventModelParts.ts'

/**
 * This minimum and MIN_WIDTH take precedence over `maxWidth`, so the drawing can become wider than
 * requested.
 */
const MIN_BOX_WIDTH = 120
const MIN_WIDTH = 160
const FIRST_TRACK_WIDTH = 24
const TRACK_DISTANCE = 8
const FRAME_GAP = 28
/** Space for the id of a frame, next to its name. */
const ID_SPACE = 36
/** Space next to the name of a lane, for an arrow that comes from the frame above. */
const ARROW_SPACE = 20
const ARROW_LENGTH = markerLength('arrow_point')
const HEADING_ATTRS = ' font-weight="var(--_hw)"'

/**
 * `top` is the upper edge of the box, below the lane's name. `w` and `h` cover only the box, so
 * arrows can be attached to its edges.
 */
interface Frame {
  index: number
  top: number
  w: number
  h: number
  /** Width of the lane's name above the frame. */
  laneWidth: number
}

/**
 * Arrows are planned first, because the tracks reduce the width of the frames and an arrow above a
 * frame reduces the space for its lane name. They are written only after all frames are placed,
 * because they need the final positions and widths.
 */
export function drawEventModelingVertical(model: EventModelingModel, options: RenderOptions): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, smallSize: size, padding } = settings
  const availableWidth = Math.max(MIN_WIDTH, (options.maxWidth ?? 320) - 2 * padding)
  const { framesWithArrowAbove, tracks, count: trackCount } = planArrows(model)
  // Three tracks need 24 + 2 * 8 = 40. The width of the first track is reserved even if no arrow
  // needs one.
  const tracksWidth = FIRST_TRACK_WIDTH + TRACK_DISTANCE * Math.max(0, trackCount - 1)
  const boxWidth = Math.max(MIN_BOX_WIDTH, availableWidth - tracksWidth)
  const innerWidth = boxWidth - 2 * BOX_PADDING_X

  const heading = layoutBoldLabel(model.title, measurer, fontSize, availableWidth)
  let y = padding + (heading.height > 0 ? heading.height + GAP_BELOW_TITLE : 0)
  // `bottom` is where the content ends, and `y` is where the next frame or annotation starts. The
  // height is calculated from `bottom`, so no gap is left after the last item.
  let bottom = padding + heading.height
  let contentWidth = Math.max(heading.width, boxWidth + tracksWidth)
  let boxesSvg = ''
  const frames = new Map<EmBox, Frame>()
  for (const [index, box] of model.boxes.entries()) {
    const maxLaneNameWidth = framesWithArrowAbove.has(index) ? innerWidth - ARROW_SPACE : innerWidth
    const { svg, ...frame } = writeFrame(box, y, boxWidth, innerWidth, maxLaneNameWidth, settings)
    boxesSvg += svg
    frames.set(box, { index, ...frame })
    contentWidth = Math.max(contentWidth, frame.w + tracksWidth)
    bottom = frame.top + frame.h
    y = bottom + FRAME_GAP
  }
  // A frame can be wider than `boxWidth` if its text is, so the position of the tracks is known
  // only after the loop. Annotations widen the drawing later, but don't move the tracks.
  const tracksStart = padding + contentWidth - tracksWidth
  const arrows = model.relations.map(relation => {
    const [source, target] = [frames.get(relation.source)!, frames.get(relation.target)!]
    if (source === target) return ''
    if (Math.abs(source.index - target.index) === 1) return writeShortArrow(relation, source, target, padding)
    const trackX = tracksStart + BOX_PADDING_X + TRACK_DISTANCE * (tracks.get(target.index) ?? 0)
    return writeTrackArrow(relation, source, target, padding, trackX)
  })
  for (const annotation of createAnnotations(model)) {
    const name = layoutLabel(annotation.heading, false, measurer, size, innerWidth, BOLD_BIT)
    const body = wrapTextByChars(decodeEntities(annotation.text), measurer, size, innerWidth)
    const w = Math.max(boxWidth, Math.max(name.width, body.width) + 2 * BOX_PADDING_X)
    const h = 2 * BOX_PADDING_Y + name.height + body.height
    boxesSvg += writeAnnotation(
      annotation,
      { x: padding, y, w, h },
      name,
      plainTextLines(body),
      size,
      body.lineHeight,
    )
    bottom = y + h
    y = bottom + GAP_ABOVE_ANNOTATION
    contentWidth = Math.max(contentWidth, w)
  }
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bottom + padding)
  // Arrows come before the boxes, so that boxes are painted over them.
  const content =
    renderDiagramTitle(heading, width / 2, padding + heading.height / 2) + arrows.join('') + boxesSvg
  return {
    svg: writeSvgRoot('eventmodeling', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/**
 * Decides where arrows run: directly between consecutive frames, otherwise on vertical tracks on the right. All arrows
 * to the same frame share a track. Frames are identified by their indexes.
 */
function planArrows({ boxes, relations }: EventModelingModel): {
  framesWithArrowAbove: Set<number>
  tracks: Map<number, number>
  count: number
} {
  const indexByBox = new Map(boxes.map((box, index) => [box, index]))
  const framesWithArrowAbove = new Set<number>()
  const spans = new Map<number, { target: number; start: number; end: number }>()
  for (const { source, target } of relations) {
    const [from, to] = [indexByBox.get(source)!, indexByBox.get(target)!]
    if (from === to) continue
    if (Math.abs(from - to) === 1) {
      // The arrow occupies the gap above the lower frame, whatever its direction. Arrows from 2 to
      // 3 and from 3 to 2 both mark frame 3.
      framesWithArrowAbove.add(Math.max(from, to))
      continue
    }
    // The span starts as the target alone and grows with each source. Sources 0 and 5 with target
    // 3 result in a span from 0 to 5.
    const span = spans.get(to) ?? { target: to, start: to, end: to }
    spans.set(to, { target: to, start: Math.min(span.start, from), end: Math.max(span.end, from) })
  }
  const ends: number[] = []
  const tracks = new Map<number, number>()
  // Takes the spans from top to bottom and puts each on the first track whose last span has ended.
  // Spans 0–3, 2–5 and 4–6 get the tracks 0, 1 and 0. This works only in the order of `start`,
  // because `ends` stores just the last end of each track.
  for (const { target, start, end } of [...spans.values()].sort((a, b) => a.start - b.start)) {
    // The comparison is strict: a span that starts at the frame where another ends needs its own
    // track, or their lines could meet beside that frame.
    const free = ends.findIndex(last => last < start)
    const track = free < 0 ? ends.length : free
    ends[track] = end
    tracks.set(target, track)
  }
  return { framesWithArrowAbove, tracks, count: ends.length }
}

/**
 * `y` is the top of the lane's name, and the returned `top` is that of the box below it. The
 * caller adds the index and uses the other measurements to place arrows and the next frame.
 */
function writeFrame(
  box: EmBox,
  y: number,
  boxWidth: number,
  innerWidth: number,
  maxLaneNameWidth: number,
  { measurer, fontSize, smallSize: size, padding }: DrawingSettings,
): Omit<Frame, 'index'> & { svg: string } {
  const dataSize = Math.round(0.75 * fontSize)
  const unwrappedLane = layoutLabel(box.lane.label, false, measurer, size, maxLaneNameWidth, BOLD_BIT)
  const lane = rewrapLabel(unwrappedLane, measurer, maxLaneNameWidth)
  const name = layoutLabel(box.name, false, measurer, size, innerWidth - ID_SPACE, BOLD_BIT)
  const data = wrapTextByChars(decodeEntities(box.data ?? ''), measurer, dataSize, innerWidth, MONOSPACE_BIT)
  // Only the name shares its line with the id, so only the name needs the additional space.
  const textWidth = Math.max(lane.width, name.width + ID_SPACE, data.width)
  // Text that is still too wide after wrapping widens this frame instead of overflowing it.
  const w = Math.max(boxWidth, textWidth + 2 * BOX_PADDING_X)
  const h = 2 * BOX_PADDING_Y + name.height + (data.height > 0 ? data.height + GAP_BELOW_BOX_NAME : 0)
  const top = y + lane.height + BOX_PADDING_X

  const left = padding + BOX_PADDING_X
  const textTop = top + BOX_PADDING_Y
  // The id is anchored at its end, so it grows to the left from the inner right edge into the
  // space reserved by ID_SPACE.
  const idPosition = formatSvgNumbers`x="${padding + w - BOX_PADDING_X}" y="${textTop + size}"`
  const dataTop = textTop + name.height + GAP_BELOW_BOX_NAME
  const laneAttrs = ` class="kiva-cluster-label" font-size="${size}"${HEADING_ATTRS} fill="var(--_m)"`
  const nameAttrs = ` class="kiva-label" font-size="${size}"${HEADING_ATTRS}`
  const dataAttrs = ` class="kiva-em-data" font-family="var(--_fm)" font-size="${dataSize}"`
  // The group of the box is nested in the group of its lane, so the last entry has to close both.
  const svg = [
    `<g class="kiva-cluster kiva-em-lane" data-id="${decodeAndEscape(box.lane.label)}">`,
    writeTextBlock(lane, left, y, laneAttrs),
    `<g ${eventBoxAttrs(box)}>`,
    writeBoxBackground(box, padding, top, w, h, true),
    writeLabelText(name, left + name.width / 2, textTop + name.height / 2, nameAttrs),
    `<text class="kiva-em-frame" ${idPosition} text-anchor="end" font-size="${dataSize}" fill="var(--_m)">${escapeXml(box.id)}</text>`,
    writeTextLines(
      plainTextLines(data),
      left,
      dataTop + data.lineHeight / 2 + 0.35 * dataSize,
      data.lineHeight,
      dataAttrs,
    ),
    '</g></g>',
  ]
  return { svg: svg.join(''), top, w, h, laneWidth: lane.width }
}

/** Writes an arrow between two consecutive frames. The arrow is next to the lane name of the lower frame. */
function writeShortArrow(relation: EmRelation, source: Frame, target: Frame, left: number): string {
  const isDown = target.top > source.top
  const direction = isDown ? 1 : -1
  const start = isDown ? source.top + source.h : source.top
  const end = isDown ? target.top : target.top + target.h
  // The gap between the frames contains the lane name of the lower one, which is the source if the
  // arrow points up.
  const { laneWidth } = isDown ? target : source
  // Uses the middle of the narrower frame, so that the arrow meets both. For widths of 200 and
  // 240, that is 100 from the left. A long lane name pushes the arrow to 16 after its end, which
  // fits into the ARROW_SPACE of 20 kept free when the name was wrapped.
  const x = left + Math.max(Math.min(source.w, target.w) / 2, BOX_PADDING_X + laneWidth + 16)
  // The line stops one arrowhead length before the edge, and the head covers the rest up to the
  // tip.
  return writeArrow(
    relation,
    formatSvgNumbers`M${x},${start}V${end - ARROW_LENGTH * direction}`,
    [x, end],
    [0, direction],
  )
}

/**
 * Leaves the source on its right side, follows the track and returns to the right side of the
 * target.
 */
function writeTrackArrow(
  relation: EmRelation,
  source: Frame,
  target: Frame,
  left: number,
  trackX: number,
): string {
  // Arrows leave 5 above the middle of a frame and arrive 5 below it, so a frame's outgoing and
  // incoming lines stay 10 apart.
  const start = source.top + source.h / 2 - 5
  const end = target.top + target.h / 2 + 5
  const tip = left + target.w
  // The last stretch runs to the left, so the space for the arrowhead is added to the tip instead
  // of subtracted.
  const data = formatSvgNumbers`M${left + source.w},${start}H${trackX}V${end}H${tip + ARROW_LENGTH}`
  return writeArrow(relation, data, [tip, end], [-1, 0])
}
