// A journey from left to right: the tasks in boxes, and below them a chart of how well they go.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { clampToRange } from '../../reading/config.ts'
import { linePath, path, rectAt } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { widestOf } from '../../svg/legend.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutWrappedLabel } from '../../text/fitLabel.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { drawJourneyFace, FACE } from './face.ts'
import { layoutLegend, writeLegend } from './legend.ts'
import { type JourneyModel, type JourneyTask, journeyActors } from './parseJourney.ts'

const COLUMN = 124
const WIDEST_COLUMN = 200
const BOX_GAP = 12
/** At the left, for the numbers of the chart. */
const SCALE_ROOM = 24
const TITLE_GAP = 16
const BOX_PADDING = 8
const PEOPLE_ROOM = 16
const LEVEL = 26
const LEVELS = [5, 4, 3, 2, 1]
const DOT = 5
const ROUNDED = ' style="rx:var(--_r)"'

/** Tasks in a row that share a section. */
interface Run {
  name: string
  first: number
  count: number
  label?: LabelBlock
}

export function drawJourney(model: JourneyModel, options: RenderOptions): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const scaleSize = Math.round(0.75 * fontSize)
  const rowHeight = Math.round(1.5 * smallSize)
  const { tasks } = model
  const people = journeyActors(tasks)

  let column = COLUMN
  let labels = tasks.map(({ task }) => layoutLiteralLabel(task, measurer, smallSize, COLUMN))
  if (widestOf(labels) > COLUMN) {
    column = Math.min(Math.ceil(widestOf(labels)), WIDEST_COLUMN)
    labels = tasks.map(({ task }) => layoutWrappedLabel(task, measurer, smallSize, column))
  }
  const boxWidth = column + 20
  const pitch = boxWidth + BOX_GAP
  const widthOf = (count: number) => Math.max(0, count * pitch - BOX_GAP)
  const rowWidth = widthOf(tasks.length)
  const legend = layoutLegend(people, Math.max(rowWidth, 240), rowHeight, smallSize, measurer)

  const chartWidth = tasks.length > 0 ? SCALE_ROOM + rowWidth : 0
  const title = layoutWrappedLabel(model.title, measurer, fontSize, Math.max(chartWidth, 320), BOLD)
  const legendWidth = tasks.length > 0 ? SCALE_ROOM + legend.width : 0
  const contentWidth = Math.max(chartWidth, title.width, legendWidth)
  const left = padding + (contentWidth - chartWidth) / 2 + SCALE_ROOM
  const bandTop = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)
  const width = Math.ceil(contentWidth + 2 * padding)
  const finish = (bottom: number, content: string): Drawing => {
    const height = Math.ceil(Math.max(bottom, padding) + padding)
    const heading = writeTitle(title, padding + contentWidth / 2, padding + title.height / 2)
    const svg = writeSvgRoot('journey', width, height, fontSize, options, model, heading + content)
    return { svg, width, height, links: [] }
  }
  if (tasks.length === 0) return finish(bandTop, '')

  const runs = sectionRuns(tasks)
  let bandHeight = 0
  for (const run of runs) {
    if (!run.name) continue
    run.label = layoutWrappedLabel(run.name, measurer, smallSize, widthOf(run.count) - 20, BOLD)
    bandHeight = Math.max(bandHeight, Math.max(run.label.height, rowHeight) + 12)
  }
  const labelRoom = labels.reduce((most, { height }) => Math.max(most, height), rowHeight)
  const boxHeight = labelRoom + 2 * BOX_PADDING + (people.length > 0 ? PEOPLE_ROOM : 0)
  const boxTop = bandTop + (bandHeight > 0 ? bandHeight + 6 : 0)
  const boxBottom = boxTop + boxHeight
  const levelY = (level: number) => boxBottom + FACE + 16 + (5 - level) * LEVEL

  let [stems, line, faces] = ['', '', '']
  for (const [at, { score }] of tasks.entries()) {
    const x = left + at * pitch + boxWidth / 2
    const y = levelY(plottedScore(score))
    stems += path`M${x},${boxBottom}V${y - FACE}`
    line += (at === 0 ? 'M' : 'L') + path`${x},${y}`
    faces += drawJourneyFace(x, y, score)
  }
  const grid = LEVELS.map(level => path`M${left - 6},${levelY(level)}H${left + rowWidth}`).join('')
  const scale = LEVELS.map(
    level => `<text ${path`x="${left - 12}" y="${levelY(level) + scaleSize * 0.35}"`}>${level}</text>`,
  ).join('')

  const colorOf = new Map(people.map((name, slot) => [name, seriesColor(slot)]))
  const writeTask = (at: number) => {
    const { task, people: all } = tasks[at]!
    const x = left + at * pitch
    const box = rectAt(x, boxTop, boxWidth, boxHeight, ` fill="var(--_s)" stroke="var(--_b)"${ROUNDED}`)
    const middle = boxTop + BOX_PADDING + labelRoom / 2
    const label = writeLabelText(labels[at]!, x + boxWidth / 2, middle, ` font-size="${smallSize}"`)
    const dots = writePeople(all.filter(Boolean), colorOf, x + boxWidth / 2, boxBottom - 13, boxWidth - 30)
    return `<g class="kiva-node kiva-task" data-id="${decodeAndEscape(task.trim())}">${box}${label}${dots}</g>`
  }
  const groups = runs.map(({ name, first, count, label }) => {
    const boxes = Array.from({ length: count }, (_, at) => writeTask(first + at)).join('')
    if (!label) return boxes
    const [x, w] = [left + first * pitch, widthOf(count)]
    const band = rectAt(x, bandTop, w, bandHeight, ` fill="var(--_a)"${ROUNDED}`)
    const attrs = ` font-size="${smallSize}" font-weight="var(--_hw)"`
    const heading = writeLabelText(label, x + w / 2, bandTop + bandHeight / 2, attrs)
    return `<g class="kiva-cluster kiva-section" data-id="${decodeAndEscape(name.trim())}">${band}${heading}${boxes}</g>`
  })

  const chartBottom = levelY(1) + FACE
  const legendTop = chartBottom + 16
  const content = [
    linePath(grid, ' class="kiva-grid" stroke="var(--_a)"'),
    `<g class="kiva-scale" font-size="${scaleSize}" text-anchor="end" fill="var(--_m)">${scale}</g>`,
    linePath(stems, ' class="kiva-stems" stroke="var(--_b)" stroke-dasharray="2 3"'),
    tasks.length > 1 ? linePath(line, ' class="kiva-edge" stroke="var(--_l)" stroke-linejoin="round"') : '',
    faces,
    ...groups,
    writeLegend(legend, left + (rowWidth - legend.width) / 2, legendTop, smallSize),
  ]
  return finish(people.length > 0 ? legendTop + legend.height : chartBottom, content.join(''))
}

export function plottedScore(score: number): number {
  return Number.isNaN(score) ? 3 : clampToRange(score, 1, 5)
}

function sectionRuns(tasks: readonly JourneyTask[]): Run[] {
  const runs: Run[] = []
  for (const [at, { section }] of tasks.entries()) {
    const last = runs.at(-1)
    if (last?.name === section) last.count++
    else runs.push({ name: section, first: at, count: 1 })
  }
  return runs
}

/** A dot for each, closer together where there are many. */
function writePeople(
  names: readonly string[],
  colorOf: ReadonlyMap<string, string>,
  middle: number,
  y: number,
  room: number,
): string {
  const step = Math.min(13, room / Math.max(names.length - 1, 1))
  return names
    .map((name, at) => {
      const place = path`cx="${middle + (at - (names.length - 1) / 2) * step}" cy="${y}"`
      const title = `<title>${decodeAndEscape(name)}</title>`
      return `<circle class="kiva-actor" ${place} r="${DOT}" fill="${colorOf.get(name)}" stroke="var(--_s)">${title}</circle>`
    })
    .join('')
}
