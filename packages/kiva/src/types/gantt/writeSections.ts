// The bands behind the rows of each section, and their names at the left.
import type { IconResolver, TextMeasurer } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { path } from '../../shapes/outlines.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GanttFrame } from './frame.ts'
import type { GanttRows } from './rows.ts'
import type { ScheduledTask } from './schedule.ts'
import type { GanttSettings } from './settings.ts'

const WIDEST_LABEL = 180

export function layoutSectionLabels(
  tasks: readonly ScheduledTask[],
  { sectionFontSize }: GanttSettings,
  measurer: TextMeasurer,
): Map<string, LabelBlock> {
  const names = new Set(tasks.map(({ section }) => section))
  return new Map(
    Array.from(names, name => [name, layoutLabel(name, false, measurer, sectionFontSize, WIDEST_LABEL)]),
  )
}

const BAND = 'var(--_s)'

const isPlain = (colorOf: GanttRows['colorOf']) => colorOf.size === 1 && colorOf.has('')

/** What the names of a section's tasks stand on. */
export function sectionGround({ colorOf }: GanttRows, section: string, { sectionStyles }: GanttSettings) {
  const style = colorOf.get(section)! % sectionStyles
  return style % 2 === 0 && !isPlain(colorOf) ? BAND : 'var(--_bg)'
}

export function writeSections(
  { sections, colorOf }: GanttRows,
  sectionLabels: ReadonlyMap<string, LabelBlock>,
  frame: GanttFrame,
  { rowStep, sectionStyles }: GanttSettings,
  width: number,
  padding: number,
  icons: IconResolver | undefined,
): { bands: string; labels: string } {
  let [bands, labels] = ['', '']
  for (let from = 0; from < sections.length; ) {
    const name = sections[from]!
    let to = from
    while (sections[to] === name) to++
    const top = frame.rowsTop + from * rowStep
    const height = (to - from) * rowStep
    const style = colorOf.get(name)! % sectionStyles
    if (!isPlain(colorOf))
      bands +=
        `<rect class="kiva-section kiva-section-${style}" x="0" ${path`y="${top}" width="`}${width}` +
        `" ${path`height="${height}"`} fill="${style % 2 === 0 ? BAND : 'none'}"/>`
    const label = sectionLabels.get(name)!
    const attrs = ` class="kiva-section-label" data-id="${decodeAndEscape(name)}"`
    labels += writeLabelText(label, padding + 8 + label.width / 2, top + height / 2, attrs, icons)
    from = to
  }
  return { bands, labels }
}
