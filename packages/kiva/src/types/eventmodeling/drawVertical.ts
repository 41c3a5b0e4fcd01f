// Frames from top to bottom, each below the name of its lane. Arrows between neighbours are short; the others run along
// the right side.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { BOLD, MONOSPACE } from '../../drawing/styleBits.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { path } from '../../shapes/outlines.ts'
import { type Basics, drawingBasics } from '../../svg/basics.ts'
import { markerLength } from '../../svg/edges.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { rewrapLabel, wrapTextByChars } from '../../text/fitLabel.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { EmBox, EmRelation, EventModelingModel } from './model.ts'
import {
  boxAttrs,
  DATA_GAP,
  INSET_X,
  INSET_Y,
  linesOf,
  SIDE_GAP,
  sideBoxesOf,
  TITLE_GAP,
  writeArrow,
  writeBoxGround,
  writeSideBox,
  writeTextLines,
} from './writeParts.ts'

const LEAST_BOX = 120
/**
 * Least width for the content, however small maxWidth is. Even a maxWidth of 0 leaves this much.
 */
const LEAST_WIDTH = 160
/**
 * Width of the rail right of the frames with a single track. Each further track adds RAIL_STEP.
 */
const RAIL_ROOM = 24
const RAIL_STEP = 8
const FRAME_GAP = 28
/** Beside a frame's name, for its number. */
const ID_ROOM = 36
/** Beside a lane's name, for an arrow that comes from above. */
const ARROW_ROOM = 20
const ARROW = markerLength('arrow_point')
const HEADING = ' font-weight="var(--_hw)"'

interface Frame {
  place: number
  /**
   * Top of the box itself, below the name of the lane.
   */
  top: number
  w: number
  h: number
  /**
   * Width of the lane's name above the box, which a short arrow has to avoid.
   */
  laneWidth: number
}

export function drawEventModelingVertical(model: EventModelingModel, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, smallSize: size, padding } = basics
  const room = Math.max(LEAST_WIDTH, (options.maxWidth ?? 320) - 2 * padding)
  // The arrows are planned from the order of the frames alone, before anything is measured,
  // because the number of tracks decides how much width is left for the boxes. Two tracks take 24
  // + 8 = 32.
  const { entered, tracks, count } = planArrows(model)
  const railWidth = RAIL_ROOM + RAIL_STEP * Math.max(0, count - 1)
  const boxWidth = Math.max(LEAST_BOX, room - railWidth)
  const inner = boxWidth - 2 * INSET_X

  const heading = layoutBoldLabel(model.title, measurer, fontSize, room)
  let y = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  // The end of what is drawn so far, whereas y is where the next part starts. Taking the height
  // from this one leaves no empty gap at the end.
  let bottom = padding + heading.height
  let widest = Math.max(heading.width, boxWidth + railWidth)
  let written = ''
  const frames = new Map<EmBox, Frame>()
  for (const [place, box] of model.boxes.entries()) {
    const laneRoom = entered.has(place) ? inner - ARROW_ROOM : inner
    const { svg, ...frame } = writeFrame(box, y, boxWidth, inner, laneRoom, basics)
    written += svg
    frames.set(box, { place, ...frame })
    // Content that can't be broken may make a frame wider than planned. The rail then moves to the
    // right for all arrows.
    widest = Math.max(widest, frame.w + railWidth)
    bottom = frame.top + frame.h
    y = bottom + FRAME_GAP
  }
  // Can only be known after all frames are written, as the widest of them decides it. Notes and
  // specifications follow below and don't move the rail, even if they are wider.
  const rail = padding + widest - railWidth
  const arrows = model.relations.map(relation => {
    const [source, target] = [frames.get(relation.source)!, frames.get(relation.target)!]
    if (source === target) return ''
    // The same condition as in planArrows, which gives neighbours no track.
    if (Math.abs(source.place - target.place) === 1) return shortArrow(relation, source, target, padding)
    const track = rail + INSET_X + RAIL_STEP * (tracks.get(target.place) ?? 0)
    return railArrow(relation, source, target, padding, track)
  })
  for (const side of sideBoxesOf(model)) {
    const name = layoutLabel(side.heading, false, measurer, size, inner, BOLD)
    const body = wrapTextByChars(decodeEntities(side.text), measurer, size, inner)
    const w = Math.max(boxWidth, Math.max(name.width, body.width) + 2 * INSET_X)
    const h = 2 * INSET_Y + name.height + body.height
    written += writeSideBox(side, { x: padding, y, w, h }, name, linesOf(body), size, body.lineHeight)
    bottom = y + h
    y = bottom + SIDE_GAP
    widest = Math.max(widest, w)
  }
  const width = Math.ceil(widest + 2 * padding)
  const height = Math.ceil(bottom + padding)
  // The arrows come before the frames, so that the boxes are painted over them.
  const content = writeTitle(heading, width / 2, padding + heading.height / 2) + arrows.join('') + written
  return {
    svg: writeSvgRoot('eventmodeling', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Arrows into one frame share a track; tracks that overlap lie side by side. Frames are named by their places. */
function planArrows({ boxes, relations }: EventModelingModel): {
  /** Those with an arrow from right above, or to there. */
  entered: Set<number>
  /**
   * By the place of the target frame. Track 0 is the one nearest to the frames.
   */
  tracks: Map<number, number>
  count: number
} {
  const places = new Map(boxes.map((box, place) => [box, place]))
  const entered = new Set<number>()
  const spans = new Map<number, { target: number; start: number; end: number }>()
  for (const { source, target } of relations) {
    const [from, to] = [places.get(source)!, places.get(target)!]
    if (from === to) continue
    if (Math.abs(from - to) === 1) {
      // It is the lower frame in both directions, because the arrow runs past the name of that
      // frame's lane.
      entered.add(Math.max(from, to))
      continue
    }
    const span = spans.get(to) ?? { target: to, start: to, end: to }
    // The span grows from the target's own place to its farthest sources on both sides. Sources at
    // 0 and 1 for a target at 3 give 0 to 3.
    spans.set(to, { target: to, start: Math.min(span.start, from), end: Math.max(span.end, from) })
  }
  const ends: number[] = []
  const tracks = new Map<number, number>()
  // Going through the spans by their start and taking the first free track needs as few tracks as
  // possible. Spans 0 to 3 and 1 to 4 overlap: the first gets track 0, and as 3 < 1 is false, the
  // second gets track 1.
  for (const { target, start, end } of [...spans.values()].sort((a, b) => a.start - b.start)) {
    // Strictly less, so a span that starts at the place where another ends gets a track of its
    // own.
    const free = ends.findIndex(last => last < start)
    const track = free < 0 ? ends.length : free
    ends[track] = end
    tracks.set(target, track)
  }
  return { entered, tracks, count: ends.length }
}

function writeFrame(
  box: EmBox,
  y: number,
  boxWidth: number,
  inner: number,
  laneRoom: number,
  { measurer, fontSize, smallSize: size, padding }: Basics,
): Omit<Frame, 'place'> & { svg: string } {
  const dataSize = Math.round(0.75 * fontSize)
  const whole = layoutLabel(box.lane.label, false, measurer, size, laneRoom, BOLD)
  const lane = rewrapLabel(whole, measurer, laneRoom)
  // The number stands in the upper right corner on the line of the name, which therefore has less
  // width than the data below.
  const name = layoutLabel(box.name, false, measurer, size, inner - ID_ROOM, BOLD)
  const data = wrapTextByChars(decodeEntities(box.data ?? ''), measurer, dataSize, inner, MONOSPACE)
  const textWidth = Math.max(lane.width, name.width + ID_ROOM, data.width)
  const w = Math.max(boxWidth, textWidth + 2 * INSET_X)
  // A frame without data gets neither the height nor the gap for it.
  const h = 2 * INSET_Y + name.height + (data.height > 0 ? data.height + DATA_GAP : 0)
  const top = y + lane.height + INSET_X

  const left = padding + INSET_X
  const textTop = top + INSET_Y
  const idPlace = path`x="${padding + w - INSET_X}" y="${textTop + size}"`
  const dataTop = textTop + name.height + DATA_GAP
  const laneAttrs = ` class="kiva-cluster-label" font-size="${size}"${HEADING} fill="var(--_m)"`
  const nameAttrs = ` class="kiva-label" font-size="${size}"${HEADING}`
  const dataAttrs = ` class="kiva-em-data" font-family="var(--_fm)" font-size="${dataSize}"`
  // The frame is nested in the group of its lane, and the last part closes both. A lane with
  // several frames is thus written several times, with the same data-id.
  const svg = [
    `<g class="kiva-cluster kiva-em-lane" data-id="${decodeAndEscape(box.lane.label)}">`,
    writeTextBlock(lane, left, y, laneAttrs),
    `<g ${boxAttrs(box)}>`,
    writeBoxGround(box, padding, top, w, h, true),
    writeLabelText(name, left + name.width / 2, textTop + name.height / 2, nameAttrs),
    `<text class="kiva-em-frame" ${idPlace} text-anchor="end" font-size="${dataSize}" fill="var(--_m)">${escapeXml(box.id)}</text>`,
    writeTextLines(
      linesOf(data),
      left,
      dataTop + data.lineHeight / 2 + 0.35 * dataSize,
      data.lineHeight,
      dataAttrs,
    ),
    '</g></g>',
  ]
  return { svg: svg.join(''), top, w, h, laneWidth: lane.width }
}

/** Between neighbours, beside the name of the lower one's lane. */
function shortArrow(relation: EmRelation, source: Frame, target: Frame, left: number): string {
  const isDown = target.top > source.top
  const direction = isDown ? 1 : -1
  const start = isDown ? source.top + source.h : source.top
  const end = isDown ? target.top : target.top + target.h
  const { laneWidth } = isDown ? target : source
  // The middle of the narrower box, or 16 right of the lane's name if that reaches further. As
  // planArrows marked the lower frame, its lane name was laid out with 20 less, so a name that
  // fits leaves the arrow above the box.
  const x = left + Math.max(Math.min(source.w, target.w) / 2, INSET_X + laneWidth + 16)
  return writeArrow(relation, path`M${x},${start}V${end - ARROW * direction}`, [x, end], [0, direction])
}

function railArrow(relation: EmRelation, source: Frame, target: Frame, left: number, track: number): string {
  // Arrows leave 5 above the middle of a frame and arrive 5 below it, so those that come and go at
  // the same frame don't lie on one line.
  const start = source.top + source.h / 2 - 5
  const end = target.top + target.h / 2 + 5
  const tip = left + target.w
  // Goes right to the track, along it to the target, and back left to the target's right side,
  // where the arrowhead takes the last part.
  const data = path`M${left + source.w},${start}H${track}V${end}H${tip + ARROW}`
  return writeArrow(relation, data, [tip, end], [-1, 0])
}
