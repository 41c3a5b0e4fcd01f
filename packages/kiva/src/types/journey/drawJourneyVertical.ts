// A journey from top to bottom, a card for each task. For narrow screens.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { linePath, path, rectAt } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutWrappedLabel } from '../../text/fitLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { plottedScore } from './drawJourney.ts'
import { drawJourneyFace, FACE } from './face.ts'
import { type JourneyModel, type JourneyTask, journeyActors } from './parseJourney.ts'

const TITLE_GAP = 16
const CARD_GAP = 16
const CARD_PADDING = 8
/** What the face takes of a card's width. */
const FACE_ROOM = 72
const LEAST_LABEL = 42
const ROW_GAP = 4

export function drawJourneyVertical(model: JourneyModel, options: RenderOptions): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const column = Math.max(140, (options.maxWidth ?? 320) - 2 * padding)
  const colorOf = new Map(journeyActors(model.tasks).map((name, slot) => [name, seriesColor(slot)]))
  const title = layoutWrappedLabel(model.title, measurer, fontSize, column, BOLD)
  let widest = title.width
  let y = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)

  const writeSection = (name: string) => {
    const label = layoutWrappedLabel(name, measurer, fontSize, column - 16, BOLD)
    if (label.height === 0) return ''
    const attrs = ' class="kiva-cluster-label" font-weight="var(--_hw)"'
    const text = writeLabelText(label, padding + 8 + label.width / 2, y + label.height / 2, attrs)
    widest = Math.max(widest, label.width + 16)
    y += label.height + 8
    return text
  }

  const writeCard = ({ task, score, people }: JourneyTask, at: number) => {
    const label = layoutWrappedLabel(task, measurer, smallSize, column - FACE_ROOM)
    const labelRoom = Math.max(label.height, LEAST_LABEL)
    const width = Math.max(column, label.width + FACE_ROOM)
    const size = ` font-size="${smallSize}"`
    let rows = ''
    let rowTop = y + CARD_PADDING + labelRoom + ROW_GAP
    for (const name of people.filter(Boolean)) {
      const person = layoutWrappedLabel(name, measurer, smallSize, column - 44)
      const height = Math.max(16, person.height)
      const middle = rowTop + height / 2
      rows +=
        `<circle class="kiva-actor" ${path`cx="${padding + 16}" cy="${middle}"`} r="5" fill="${colorOf.get(name)}"/>` +
        writeLabelText(person, padding + 28 + person.width / 2, middle, ` class="kiva-journey-actor"${size}`)
      rowTop += height + ROW_GAP
    }
    const height = rowTop - ROW_GAP + CARD_PADDING - y
    const box = rectAt(padding, y, width, height, ' fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"')
    const labelX = padding + 10 + label.width / 2
    const text = writeLabelText(
      label,
      labelX,
      y + CARD_PADDING + label.height / 2,
      ` class="kiva-label"${size}`,
    )
    const faceX = padding + width - 28
    const face = drawJourneyFace(faceX, y + CARD_PADDING + FACE, score)
    const place = path`x="${faceX}" y="${y + CARD_PADDING + 2 * FACE + smallSize}"`
    const number = Number.isNaN(score)
      ? ''
      : `<text class="kiva-journey-score" ${place}${size} text-anchor="middle">${path`${plottedScore(score)}`}</text>`
    y += height
    widest = Math.max(widest, width)
    const isLast = at === model.tasks.length - 1
    const connector = isLast
      ? ''
      : linePath(path`M${padding + width / 2},${y}v${CARD_GAP}`, ' class="kiva-edge" stroke="var(--_l)"')
    y += CARD_GAP
    return `<g class="kiva-node kiva-journey-step" data-id="${at}">${box}${text}${face}${number}${rows}</g>${connector}`
  }

  let section: string | undefined
  const cards = model.tasks.map((task, at) => {
    const heading = task.section === section ? '' : writeSection(task.section)
    section = task.section
    return heading + writeCard(task, at)
  })
  const bottom = Math.max(padding + title.height, model.tasks.length > 0 ? y - CARD_GAP : y)
  const width = Math.ceil(widest + 2 * padding)
  const height = Math.ceil(bottom + padding)
  const heading = writeTitle(title, width / 2, padding + title.height / 2)
  const svg = writeSvgRoot('journey', width, height, fontSize, options, model, heading + cards.join(''))
  return { svg, width, height, links: [] }
}
