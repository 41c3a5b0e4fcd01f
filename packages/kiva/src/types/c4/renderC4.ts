// Draws C4 diagrams. A drawing that is wider than `maxWidth` is drawn again with smaller gaps.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { createGroupBackgroundRegions } from '../../scene/diagramBackgrounds.ts'
import { wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { type FilledRegion, writeCasings } from '../../svg/edgeAndTitleContrast.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { hasVisibleFill } from '../../svg/shapeAndTextStyles.ts'
import { layoutTitleAbove } from '../../text/layoutLabel.ts'
import type { C4ElementBox, C4Layout } from './boxes.ts'
import type { C4Model } from './c4Model.ts'
import { layoutC4Boundaries, TITLE_SIDE_MARGIN } from './layoutC4.ts'
import { createRelationLabels, placeTitlesAndLabels, type RelationLabel } from './placeLabels.ts'
import {
  type C4RenderContext,
  c4ColorStyle,
  escapedRelationId,
  renderC4Boundary,
  renderC4Element,
  renderC4Relation,
  renderC4RelationLabel,
  renderElementLabelsWithHalo,
} from './renderC4Parts.ts'
import { type RoutedC4Relation, type RouteSearchStrategy, routeRelations } from './routeAllRelations.ts'

/** Gaps between columns that are tried for a compact drawing, until no relation is squeezed. */
const COLUMN_GAPS = [36, 60, 84, 108]

/**
 * Draws at full size first and returns that if it fits or if there is no `maxWidth`. Each compact
 * try repeats layout, routing and drawing from the start.
 */
export function renderC4(model: C4Model, options: RenderOptions): SvgDrawing {
  const { drawing } = drawC4(model, options)
  const { maxWidth = 0 } = options
  if (!(maxWidth > 0 && maxWidth < drawing.width)) return drawing
  let best: C4Drawing | undefined
  for (const columnGap of COLUMN_GAPS) {
    if (best?.squeezed === 0) break
    const compact = drawC4(model, options, { columnGap })
    // Only fewer squeezed relations replace the best, so on a tie the smaller gap stays. With
    // counts 3, 1, 1 and 0 all four gaps are tried and 108 wins; a count of 0 at 36 ends the
    // search at once.
    if (!best || compact.squeezed < best.squeezed) best = compact
  }
  // A compact drawing may still be wider than `maxWidth`. It is taken if it is at least narrower
  // than the first one.
  return best!.drawing.width < drawing.width ? best!.drawing : drawing
}

interface C4Drawing {
  drawing: SvgDrawing
  /** Number of relations that cross an element or run on top of each other. */
  squeezed: number
}

/**
 * Limit for the number of comparisons between relations, labels and elements. In larger diagrams, relations are
 * straight lines and labels stay in their preferred positions.
 */
const MAX_COMPARISONS = 2_000_000
const DEFAULT_WIDTH = 320
const TITLE_GAP = 12
/**
 * Stands in for placed titles in large diagrams. As `isCrossed` is false, such a title is drawn
 * together with its boundary.
 */
const TITLE_ON_THE_LEFT = { x: TITLE_SIDE_MARGIN, isCrossed: false }
/**
 * Set on the whole layer. A relation with its own color overrides the stroke on its own group.
 */
const EDGE_ATTRS = ' fill="none" stroke="var(--_l)" stroke-linecap="round"'

export function drawC4(
  model: C4Model,
  options: RenderOptions,
  compact?: { columnGap: number },
  search?: RouteSearchStrategy,
): C4Drawing {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const textSettings = { measurer, fontSize, smallSize: Math.round(0.8125 * fontSize) }
  // Matters for compact drawings alone. A `maxWidth` of 100 with a padding of 20 would leave 60,
  // which is raised to 80.
  const width = Math.max(80, (options.maxWidth || DEFAULT_WIDTH) - 2 * padding)
  const layout = layoutC4Boundaries(model, textSettings, compact && { ...compact, width })
  const { order } = layout
  const { rels, shapes } = model
  // With 100 relations, 50 shapes and 10 boundaries this is 100 * 360 = 36,000, well within the
  // limit. With 800 relations, 100 shapes and 10 boundaries it is 2,008,000, just beyond it.
  const isWithinWorkLimit = rels.length * (shapes.length + order.length + 3 * rels.length) <= MAX_COMPARISONS
  const { relations, squeezed } = routeRelations(model, layout, isWithinWorkLimit, textSettings, search)

  // Titles are matched to `order` by index and labels to `relations`, in both branches. Labels
  // need the finished routes, so routing comes first.
  const { titles, labels } = isWithinWorkLimit
    ? placeTitlesAndLabels(model, layout, relations, textSettings, !compact)
    : {
        titles: order.map(() => TITLE_ON_THE_LEFT),
        labels: createRelationLabels(model, relations, textSettings, !compact),
      }

  const svgContext: C4RenderContext = {
    options,
    smallSize: textSettings.smallSize,
    links: [],
    backgrounds: createGroupBackgroundRegions(false),
  }
  // Worked out separately, because relations are rendered before the boundaries have filled
  // `svgContext.backgrounds`.
  const filled = filledRegions(layout)
  let [casings, lines, relationsOnTop, labelTexts] = ['', '', '', '']
  relations.forEach((relation, index) => {
    const id = escapedRelationId(relation.rel)
    const { edge, casing } = renderC4Relation(relation, id, filled)
    // A crossing relation brings its casing right below itself, on top of the elements. The
    // casings of the others are gathered below all lines, so that none of them cuts through a
    // neighboring line.
    if (relation.crossesBoxes) relationsOnTop += writeCasings(casing) + edge
    else {
      casings += casing
      lines += edge
    }
    const label = labels[index]
    if (label) labelTexts += renderC4RelationLabel(label, relation.rel, id, svgContext)
  })
  let [clusters, crossedTitles, nodes] = ['', '', '']
  // Outer boundaries come first and each is rendered before its own elements, since colors are
  // chosen against the backgrounds added so far. The root draws no frame, but its elements are
  // drawn.
  order.forEach((box, index) => {
    if (box.boundary.parent) {
      const { cluster, title } = renderC4Boundary(box, titles[index]!, svgContext)
      clusters += cluster
      crossedTitles += title
    }
    for (const node of box.nodes) nodes += renderC4Element(node, svgContext)
  })

  const [left, top, right, bottom] = boundsOf(layout, relations, labels)
  // The first, full-size drawing leaves the title's width unlimited.
  const maxTitleWidth = compact ? contentWidthBudget(options) : undefined
  const title = layoutTitleAbove(right - left, model.title, measurer, fontSize, maxTitleWidth)
  const bounds = { left, top, right, bottom }
  const { translateX, translateY, titleSvg, ...size } = layoutTitledDrawing(title, TITLE_GAP, padding, bounds)
  const crossingRelations = relations.filter(({ crossesBoxes }) => crossesBoxes)
  const isCrossed = ({ x, y, w, h }: C4ElementBox) =>
    crossingRelations.some(({ route }) => polylineCrossesBox(route.points, x, y, x + w, y + h))
  // Elements that a crossing relation runs through get their texts once more, for a layer above
  // that relation.
  const crossedTexts = order.flatMap(({ nodes }) =>
    nodes.filter(isCrossed).map(node => renderElementLabelsWithHalo(node, svgContext)),
  )
  // The order of the layers is the order of painting. Casings lie above the boundaries' frames but
  // below the lines, and the labels of relations come last, so nothing covers them.
  const content = [
    `${titleSvg}<g transform="${formatSvgNumbers`translate(${translateX},${translateY})`}">`,
    wrapLayerInSvgGroup('clusters', clusters),
    writeCasings(casings),
    wrapLayerInSvgGroup('edges', lines, EDGE_ATTRS),
    wrapLayerInSvgGroup('cluster-titles', crossedTitles),
    wrapLayerInSvgGroup('nodes', nodes),
    wrapLayerInSvgGroup('passing', relationsOnTop, EDGE_ATTRS),
    wrapLayerInSvgGroup('passed', crossedTexts.join('')),
    wrapLayerInSvgGroup('edge-labels', labelTexts, ` font-size="${textSettings.smallSize}"`),
    '</g>',
  ]
  const svg = writeSvgRoot('c4', size.width, size.height, fontSize, options, model, ...content)
  return { drawing: { svg, ...size, links: svgContext.links }, squeezed }
}

function filledRegions({ order }: C4Layout): FilledRegion[] {
  return order
    .filter(({ boundary }) => boundary.parent)
    .map(({ boundary, x, y, w, h }): FilledRegion => {
      // Just the background color is passed, as nothing but the fill counts here. Boundaries
      // without a visible one are dropped below.
      return { box: [x, y, x + w, y + h], shape: c4ColorStyle(boundary.bgColor).shape }
    })
    .filter(({ shape }) => hasVisibleFill(shape))
}

/** Returns the bounds of all boundaries, relations and labels. */
function boundsOf(
  { order }: C4Layout,
  relations: readonly RoutedC4Relation[],
  labels: readonly (RelationLabel | undefined)[],
): [minX: number, minY: number, maxX: number, maxY: number] {
  // The root comes first in `order`, so its box is the start, and relations and labels can only
  // widen it.
  const { x, y, w, h } = order[0]!
  let [minX, minY, maxX, maxY] = [x, y, x + w, y + h]
  const include = (x: number, y: number) => {
    minX = Math.min(minX, x)
    minY = Math.min(minY, y)
    maxX = Math.max(maxX, x)
    maxY = Math.max(maxY, y)
  }
  for (const { route } of relations) {
    // A loop has no points, so these two are all that makes it count. With an outline at x = 200
    // it reaches out to 228 and its label begins at 232, which is the x that is included.
    include(route.x0, route.y0)
    include(route.x1, route.y1)
    const { points } = route
    for (let at = 0; at + 1 < points.length; at += 2) include(points[at]!, points[at + 1]!)
  }
  for (const label of labels) {
    if (!label) continue
    // `x` and `y` are a label's center: at x = 100 with a width of 40 it spans 80 to 120.
    include(label.x - label.w / 2, label.y - label.h / 2)
    include(label.x + label.w / 2, label.y + label.h / 2)
  }
  return [minX, minY, maxX, maxY]
}
