// A treemap with its title.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax, contentWidthBudget } from '../../drawing/widths.ts'
import { clampToRange, configNumber, configSection, configValue } from '../../reading/config.ts'
import { addGround, boxEdges, noGrounds, styleOnGround } from '../../scene/grounds.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { hasVisibleFill, isClear, isSolid, styleReader } from '../../svg/style.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { letterMeasurer } from '../../text/letterMeasurer.ts'
import type { TreemapModel, TreemapNode } from './model.ts'
import { isPositive, squarifyTreemap } from './squarify.ts'
import { valueFormatter } from './valueFormat.ts'
import { type CellContext, writeLeaf, writeSection } from './writeCells.ts'

const LEAST_WIDTH = 200
const TITLE_GAP = 8
/** Square pixels for each leaf below which a map is as dense as it gets. */
const DENSE_AREA = 800

export function renderTreemap(model: TreemapModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const { measurer, fontSize, smallSize } = drawingBasics(options)
  const section = configSection(config, 'treemap')
  const padding = options.padding ?? configNumber(section, 'diagramPadding', 8, 0, 2000)
  const preferred = 10 * configNumber(section, 'nodeWidth', 64, 1, 400)
  const mapWidth = Math.round(clampWidthToMax(options, preferred, LEAST_WIDTH, 2 * padding))
  const mapHeight = Math.round(10 * configNumber(section, 'nodeHeight', 40, 1, 400))
  const areaOfLeaf = (mapWidth * mapHeight) / Math.max(1, countPositiveLeaves(model.roots))
  const looseness = clampToRange(Math.log10(areaOfLeaf / DENSE_AREA), 0, 1)
  const gap = configNumber(section, 'padding', Math.round(2 + 2 * looseness), 0, 200)
  const cells = squarifyTreemap(model.roots, mapWidth, mapHeight, {
    gap,
    side: Math.round(3 + 3 * looseness),
  })

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const titleRoom = title.height > 0 ? title.height + TITLE_GAP : 0
  const width = Math.ceil(Math.max(mapWidth, title.width) + 2 * padding)
  const height = Math.ceil(mapHeight + titleRoom + 2 * padding)
  const format = configValue(section, 'valueFormat')
  const readStyle = styleReader()
  const unstyled: string[] = []
  const context: CellContext = {
    left: padding + Math.max(0, (title.width - mapWidth) / 2),
    top: padding + titleRoom,
    fontSize,
    sectionSize: smallSize,
    measurer: letterMeasurer(measurer, fontSize),
    format:
      configValue(section, 'showValues') === false
        ? () => ''
        : valueFormatter(typeof format === 'string' ? format : ','),
  }
  let sections = ''
  let leaves = ''
  const grounds = noGrounds(false)
  // Each comes after the section around it.
  for (const cell of cells) {
    const { w, h, header, node } = cell
    const box = { x: cell.x + w / 2, y: cell.y + h / 2, w, h }
    const own = readStyle(node.cssCompiledStyles ?? unstyled, unstyled)
    // The colour of its series only tints a section.
    const isOpen = node.children ? !isSolid(own.shape) : isClear(own.shape)
    const style = styleOnGround(box, own, grounds, isOpen)
    if (node.children) sections += writeSection(cell, style, context)
    else leaves += writeLeaf(cell, style, context)
    if (header > 0 && hasVisibleFill(own.shape)) addGround(grounds, boxEdges(box), own.shape)
  }
  const content =
    writeTitle(title, width / 2, padding + title.height / 2) +
    (sections && `<g class="kiva-sections" font-size="${smallSize}">${sections}</g>`) +
    (leaves && `<g class="kiva-leaves" text-anchor="middle" fill="var(--_bg)">${leaves}</g>`)
  return {
    svg: writeSvgRoot('treemap', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

function countPositiveLeaves(roots: readonly TreemapNode[]): number {
  let count = 0
  const open = [...roots]
  for (const { value, children = [] } of open) {
    if (isPositive(value)) count++
    for (const child of children) open.push(child)
  }
  return count
}
