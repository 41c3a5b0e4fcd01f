// Draws a use case diagram: computes the layout, then writes each layer as SVG.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { classListSuffix } from '../../drawing/escapeXml.ts'
import { indexPointsByRow } from '../../layout/cluster/layoutGeometry.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { createGroupBackgroundRegions, styleOnBackground } from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, writeEdges } from '../../scene/graphEdges.ts'
import { placeUnderTitle } from '../../scene/graphLayout.ts'
import { layersToSvg } from '../../scene/layers.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { isFillTransparent, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { drawUsecaseNode } from './drawUsecaseNode.ts'
import { layoutUsecase, type PositionedRelationship, type PositionedUsecaseDiagram } from './layoutUsecase.ts'
import { findRelationshipPath, writeUsecaseMarker } from './relationshipPath.ts'
import { spreadUsecasePorts } from './spreadUsecasePorts.ts'
import type { UsecaseDrawingEdge } from './usecaseDrawing.ts'
import type { UsecaseModel } from './usecaseModel.ts'
import { writeBoundary } from './writeBoundary.ts'

/**
 * Turns a use case model into a finished SVG drawing with its size. `narrowestDrawing` receives a
 * callback that does a whole layout and drawing for a given `topDown`, so no layout is carried
 * over from one attempt to the next. `drawUsecase` then changes its layout in place, which makes
 * the order of its steps matter: crossings are indexed, ports are spread, and only then are lines
 * written. Boundaries, nodes and lines share one `backgrounds` object and are written in this
 * order.
 */
export function renderUsecase(
  model: UsecaseModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  // Any other direction, also a missing one, counts as vertical.
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawUsecase(model, config, options, topDown)
  return narrowestDrawing(options, isHorizontal, draw, { mayCompact: false })
}

function drawUsecase(
  model: UsecaseModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { icons } = options
  const layout = layoutUsecase(model, config, options, topDown)
  const { nodes, edges } = layout
  const title = placeUnderTitle(layout, layout, model.title, options)
  const { width, height } = title
  // The points of all lines are only needed to position the titles of system boundaries.
  const crossingsByRow = new Map<number, number[]>()
  // This reads the routes as the layout left them, so it has to stay before `spreadUsecasePorts`,
  // which moves their ends and can insert points. Without boundaries the map stays empty.
  if (nodes.some(({ box }) => box.isGroup))
    for (const { link } of edges) indexPointsByRow(crossingsByRow, link.route)
  // Rewrites the routes in place. `writeEdges` needs the result, since `findRelationshipPath`
  // builds its paths from these routes.
  spreadUsecasePorts(layout)

  const backgrounds = createGroupBackgroundRegions()
  let [clusters, titles, nodesSvg] = ['', '', '']
  nodes.forEach(({ box }, index) => {
    if (!box.isGroup) return
    const boundary = writeBoundary(nodes, index, crossingsByRow, backgrounds, icons)
    clusters += boundary.cluster
    titles += boundary.title
  })
  // A second pass, so that all boundaries have been handled with `backgrounds` before the first
  // node is styled on it.
  for (const each of nodes) {
    if (each.box.isGroup) continue
    // Actors count as transparent whatever fill their style has.
    const hasTransparentFill = each.kind === 'actor' || isFillTransparent(each.style.shape)
    each.style = styleOnBackground(each.box, each.style, backgrounds, hasTransparentFill)
    nodesSvg += drawUsecaseNode(each, settings, icons)
  }
  // The callback passes the layout along because a loop's path depends on the node and on the
  // direction of the diagram.
  const lines = writeEdges(edges, relationship => edgeStyleOf(relationship, layout), backgrounds, icons)
  const content = [
    title.svg,
    ...layersToSvg({ clusters, titles, ...lines, nodes: nodesSvg }, settings.smallSize),
  ]
  const svg = writeSvgRoot('usecase', width, height, settings.fontSize, options, model, ...content)
  return { svg, width, height, links: [] }
}

function edgeStyleOf(
  relationship: PositionedRelationship,
  layout: PositionedUsecaseDiagram,
): EdgeDrawingOptions {
  const { edge } = relationship
  const { id, relationshipType, classes, style, cssCompiledStyles, arrowTypeStart, arrowTypeEnd } = edge
  // Cuts off a fixed prefix by its length alone, without comparing it. For `include` these are 42
  // characters, so `classes` must start with exactly these words, in this order, for the user's
  // own classes to remain.
  const ownClasses = classListSuffix(
    classes.slice(`default relationship relationship-${relationshipType} `.length),
  )
  // An empty pattern makes `lineAttrs` an empty string too, so a solid line gets no dash
  // attribute.
  const dashes = dashPattern(edge)
  return {
    id,
    path: findRelationshipPath(relationship, layout),
    classNames: `kiva-${relationshipType}${ownClasses}`,
    style:
      style.length + cssCompiledStyles.length > 0 ? splitStyle([...cssCompiledStyles, ...style]) : undefined,
    lineAttrs: dashes && ` stroke-dasharray="${dashes}"`,
    hasMutedLabel: relationshipType === 'include' || relationshipType === 'extend',
    // Marks sit at the end points which the path reports. For a loop these lie on the node's
    // outline, not where the shortened curve stops.
    writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }, ink, stroke) =>
      writeUsecaseMarker(arrowTypeStart, sx, sy, sdx, sdy, ink, stroke) +
      writeUsecaseMarker(arrowTypeEnd, ex, ey, edx, edy, ink, stroke),
  }
}

/**
 * The first match wins: an internal line ignores its pattern, and a dotted line that is animated
 * keeps `5 4`.
 */
function dashPattern({ internal, pattern, animate }: UsecaseDrawingEdge): string {
  if (internal) return '2 3'
  if (pattern === 'dotted') return '5 4'
  return animate ? '9 5' : ''
}
