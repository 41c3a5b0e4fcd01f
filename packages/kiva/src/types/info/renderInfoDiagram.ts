// Draws the name of the library and its version.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { InfoDiagramModel } from './parseInfoDiagram.ts'

const KIVA_VERSION = '1.13.0'
const TITLE_GAP = 8

/**
 * Stacks the title above the version line, both centred, and sizes the drawing to the two lines
 * plus padding on each side.
 */
export function renderInfo(model: InfoDiagramModel, options: RenderOptions): SvgDrawing {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const title = layoutLabel(model.title, false, measurer, fontSize, 4000, BOLD_BIT)
  const version = layoutLabel(`Kiva v${KIVA_VERSION}`, false, measurer, fontSize, 4000)
  // Without a title the gap goes too, so the version line moves up to the padding.
  const titleHeight = title.height > 0 ? title.height + TITLE_GAP : 0
  const width = Math.ceil(Math.max(title.width, version.width) + 2 * padding)
  const height = Math.ceil(titleHeight + version.height + 2 * padding)
  // The y coordinates are the middles of the lines. With padding 8 and two lines of height 24, the
  // title is at 20, the version at 8 + 32 + 12 = 52, and the height is 72.
  const content =
    renderDiagramTitle(title, width / 2, padding + title.height / 2) +
    writeLabelText(
      version,
      width / 2,
      padding + titleHeight + version.height / 2,
      ' class="kiva-version" fill="var(--_m)"',
    )
  return {
    svg: writeSvgRoot('info', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}
