// Writes the backgrounds of the sections, and their names on the left.
import type { IconResolver, TextMeasurer } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GanttRowAssignment } from './arrangeRows.ts'
import type { ScheduledTask } from './ganttSchedule.ts'
import type { GanttPlotArea } from './layoutScale.ts'
import type { GanttSettings } from './settings.ts'

/**
 * Passed to layoutLabel as its width argument, in the same units as the font size.
 */
const MAX_LABEL_WIDTH = 180

export function layoutSectionLabels(
  tasks: readonly ScheduledTask[],
  { sectionFontSize }: GanttSettings,
  measurer: TextMeasurer,
): Map<string, LabelBlock> {
  // Several tasks share a section, so the set makes sure that each name is laid out just once.
  // writeSections looks the labels up by name.
  const names = new Set(tasks.map(({ section }) => section))
  return new Map(
    Array.from(names, name => [name, layoutLabel(name, false, measurer, sectionFontSize, MAX_LABEL_WIDTH)]),
  )
}

const BAND_COLOR = 'var(--_s)'

/**
 * Shared by sectionBackground and writeSections, so that both agree on when a chart has no bands.
 */
const hasNoSections = (colorOf: GanttRowAssignment['colorIndexBySection']) =>
  colorOf.size === 1 && colorOf.has('')

/** Returns the color behind the tasks of a section. */
export function sectionBackground(
  { colorIndexBySection }: GanttRowAssignment,
  section: string,
  { sectionStyleCount }: GanttSettings,
) {
  // The section must have an index in the map. With 4 styles, index 5 gives style 1, which has no
  // band.
  const style = colorIndexBySection.get(section)! % sectionStyleCount
  // Must match the fill in writeSections, because writeTask uses this color to hide lines behind
  // names and active bars.
  return style % 2 === 0 && !hasNoSections(colorIndexBySection) ? BAND_COLOR : 'var(--_bg)'
}

export function writeSections(
  { sectionByRow, colorIndexBySection }: GanttRowAssignment,
  sectionLabels: ReadonlyMap<string, LabelBlock>,
  plotArea: GanttPlotArea,
  { rowStep, sectionStyleCount }: GanttSettings,
  width: number,
  padding: number,
  icons: IconResolver | undefined,
): { bands: string; labels: string } {
  let [bands, labels] = ['', '']
  // Handles one run of rows with the same section per pass. The loop has no increment: `to` ends
  // at least one row after `from`, so setting `from = to` always advances.
  for (let from = 0; from < sectionByRow.length; ) {
    const name = sectionByRow[from]!
    let to = from
    // Beyond the last row the lookup gives undefined, which differs from any name and ends the
    // run.
    while (sectionByRow[to] === name) to++
    const top = plotArea.rowsTop + from * rowStep
    const height = (to - from) * rowStep
    const style = colorIndexBySection.get(name)! % sectionStyleCount
    if (!hasNoSections(colorIndexBySection))
      bands +=
        `<rect class="kiva-section kiva-section-${style}" x="0" ${formatSvgNumbers`y="${top}" width="`}${width}` +
        `" ${formatSvgNumbers`height="${height}"`} fill="${style % 2 === 0 ? BAND_COLOR : 'none'}"/>`
    const label = sectionLabels.get(name)!
    const attrs = ` class="kiva-section-label" data-id="${decodeAndEscape(name)}"`
    // The x position is the center of the label, so adding half of its width aligns all names at
    // `padding + 8` on the left.
    labels += writeLabelText(label, padding + 8 + label.width / 2, top + height / 2, attrs, icons)
    from = to
  }
  return { bands, labels }
}
