// Draws a treemap with its title.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { clampWidthToMax, contentWidthBudget } from '../../drawing/widths.ts'
import { clampToRange, readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import {
  addBackground,
  createGroupBackgroundRegions,
  rectAroundCenter,
  styleOnBackground,
} from '../../scene/diagramBackgrounds.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import {
  createElementStyleResolver,
  hasVisibleFill,
  isFillSolid,
  isFillTransparent,
} from '../../svg/shapeAndTextStyles.ts'
import { createPerLetterMeasurer } from '../../text/createPerLetterMeasurer.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { isPositiveNumber, squarifyTreemap } from './squarifyTreemap.ts'
import type { TreemapModel, TreemapNode } from './treemapModel.ts'
import { valueFormatter } from './valueFormatter.ts'
import { type TreemapRenderContext, treemapLeafToSvg, treemapSectionToSvg } from './writeTreemapCells.ts'

/**
 * Draws a treemap as SVG. It derives the map size and the spacing from the configuration and the
 * number of leaves, lets `squarifyTreemap` place the cells, then styles and writes them one by
 * one. Cell positions start at 0, and the context holds the offset for padding and title. The
 * order of the cells matters, because a section's fill must be known before its contents are
 * styled.
 */
const MIN_WIDTH = 200
const TITLE_GAP = 8
/** If the average area of a leaf is at most this many square pixels, the gaps have their minimum size. */
const DENSE_LEAF_AREA = 800

export function renderTreemap(
  model: TreemapModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const { measurer, fontSize, smallSize } = resolveDrawingSettings(options)
  const section = readConfigSection(config, 'treemap')
  // The render option takes precedence over the configuration, even if it is 0.
  const padding = options.padding ?? readConfigNumber(section, 'diagramPadding', 8, 0, 2000)
  const preferredWidth = 10 * readConfigNumber(section, 'nodeWidth', 64, 1, 400)
  const mapWidth = Math.round(clampWidthToMax(options, preferredWidth, MIN_WIDTH, 2 * padding))
  const mapHeight = Math.round(10 * readConfigNumber(section, 'nodeHeight', 40, 1, 400))
  // The minimum of 1 avoids a division by zero when no leaf has a positive value.
  const averageLeafArea = (mapWidth * mapHeight) / Math.max(1, countPositiveLeaves(model.roots))
  // Grows from 0 to 1 while the average area grows tenfold. A map of 640 by 400 with 320 leaves
  // has 800 per leaf, which gives 0, a gap of 2 and a side of 3. With 32 leaves, it is 1, with 4
  // and 6.
  const looseness = clampToRange(Math.log10(averageLeafArea / DENSE_LEAF_AREA), 0, 1)
  // A configured padding replaces only the gap between siblings; `side` still follows the density.
  const gap = readConfigNumber(section, 'padding', Math.round(2 + 2 * looseness), 0, 200)
  const cells = squarifyTreemap(model.roots, mapWidth, mapHeight, {
    gap,
    side: Math.round(3 + 3 * looseness),
  })

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const titleSpace = title.height > 0 ? title.height + TITLE_GAP : 0
  const width = Math.ceil(Math.max(mapWidth, title.width) + 2 * padding)
  const height = Math.ceil(mapHeight + titleSpace + 2 * padding)
  const format = readConfigValue(section, 'valueFormat')
  const resolveStyle = createElementStyleResolver()
  const unstyled: string[] = []
  // A title wider than the map widens the drawing, so the map is moved to the center: 700 against
  // 640 adds 30 on the left.
  const context: TreemapRenderContext = {
    left: padding + Math.max(0, (title.width - mapWidth) / 2),
    top: padding + titleSpace,
    fontSize,
    sectionFontSize: smallSize,
    measurer: createPerLetterMeasurer(measurer, fontSize),
    formatValue:
      readConfigValue(section, 'showValues') === false
        ? () => ''
        : valueFormatter(typeof format === 'string' ? format : ','),
  }
  // Sections and leaves are collected separately, because each group has its own shared
  // attributes. All leaves are therefore painted after all sections.
  let sections = ''
  let leaves = ''
  const backgrounds = createGroupBackgroundRegions(false)
  // Sections come before their content, because their fill is the background of the content.
  for (const cell of cells) {
    const { w, h, header, node } = cell
    const box = { x: cell.x + w / 2, y: cell.y + h / 2, w, h }
    const ownStyle = resolveStyle(node.cssCompiledStyles ?? unstyled, unstyled)
    // By default, a section is only tinted with the series color, so the section around it shows through.
    const showsBackground = node.children ? !isFillSolid(ownStyle.shape) : isFillTransparent(ownStyle.shape)
    const style = styleOnBackground(box, ownStyle, backgrounds, showsBackground)
    if (node.children) sections += treemapSectionToSvg(cell, style, context)
    else leaves += treemapLeafToSvg(cell, style, context)
    // The header is 0 for leaves and for sections too small for a name bar, so neither is recorded
    // as a background. The cell's own style was resolved before this, so it never counts as its
    // own background.
    if (header > 0 && hasVisibleFill(ownStyle.shape))
      addBackground(backgrounds, rectAroundCenter(box), ownStyle.shape)
  }
  const content =
    renderDiagramTitle(title, width / 2, padding + title.height / 2) +
    (sections && `<g class="kiva-sections" font-size="${smallSize}">${sections}</g>`) +
    (leaves && `<g class="kiva-leaves" text-anchor="middle" fill="var(--_bg)">${leaves}</g>`)
  return {
    svg: writeSvgRoot('treemap', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/**
 * Counts without recursion: the loop also visits the children that are appended during it. The
 * copy keeps the model's list of roots unchanged.
 */
function countPositiveLeaves(roots: readonly TreemapNode[]): number {
  let count = 0
  const nodes = [...roots]
  for (const { value, children = [] } of nodes) {
    // Sections, zeros and values that aren't finite numbers don't count, as they add no area to
    // the map.
    if (isPositiveNumber(value)) count++
    for (const child of children) nodes.push(child)
  }
  return count
}
