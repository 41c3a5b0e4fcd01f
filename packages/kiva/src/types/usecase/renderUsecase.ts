// Draws a use case diagram: laid out, and written layer by layer.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { classListSuffix } from '../../drawing/escape.ts'
import { indexPointsByRow } from '../../layout/cluster/geometry.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { type EdgeLook, writeEdges } from '../../scene/edges.ts'
import { noGrounds, styleOnGround } from '../../scene/grounds.ts'
import { writeLayers } from '../../scene/layers.ts'
import { placeUnderTitle } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { isClear, splitStyle } from '../../svg/style.ts'
import { layoutUsecase, type Relationship, type UsecaseScene } from './layoutUsecase.ts'
import type { UsecaseModel } from './model.ts'
import { spreadUsecasePorts } from './ports.ts'
import { relationshipPath, writeUsecaseMarker } from './relationshipPaths.ts'
import type { UsecaseDrawingEdge } from './usecaseGraph.ts'
import { writeBoundary } from './writeBoundary.ts'
import { drawUsecaseNode } from './writeNode.ts'

export function renderUsecase(model: UsecaseModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const isLevel = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawUsecase(model, config, options, topDown)
  return narrowestDrawing(options, isLevel, draw, { mayCompact: false })
}

function drawUsecase(
  model: UsecaseModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): Drawing {
  const basics = drawingBasics(options)
  const { icons } = options
  const scene = layoutUsecase(model, config, options, topDown)
  const { nodes, edges } = scene
  const title = placeUnderTitle(scene, scene, model.title, options)
  const { width, height } = title
  // Only the titles of boundaries ask for them.
  const rows = new Map<number, number[]>()
  if (nodes.some(({ box }) => box.isGroup)) for (const { link } of edges) indexPointsByRow(rows, link.route)
  spreadUsecasePorts(scene)

  const grounds = noGrounds()
  let [clusters, titles, drawn] = ['', '', '']
  nodes.forEach(({ box }, index) => {
    if (!box.isGroup) return
    const boundary = writeBoundary(nodes, index, rows, grounds, icons)
    clusters += boundary.cluster
    titles += boundary.title
  })
  for (const each of nodes) {
    if (each.box.isGroup) continue
    const isOpen = each.kind === 'actor' || isClear(each.style.shape)
    each.style = styleOnGround(each.box, each.style, grounds, isOpen)
    drawn += drawUsecaseNode(each, basics, icons)
  }
  const lines = writeEdges(edges, relationship => lookOf(relationship, scene), grounds, icons)
  const content = [title.svg, ...writeLayers({ clusters, titles, ...lines, nodes: drawn }, basics.smallSize)]
  const svg = writeSvgRoot('usecase', width, height, basics.fontSize, options, model, ...content)
  return { svg, width, height, links: [] }
}

function lookOf(relationship: Relationship, scene: UsecaseScene): EdgeLook {
  const { edge } = relationship
  const { id, relationshipType, classes, style, cssCompiledStyles, arrowTypeStart, arrowTypeEnd } = edge
  const own = classListSuffix(classes.slice(`default relationship relationship-${relationshipType} `.length))
  const dashes = dashesOf(edge)
  return {
    id,
    path: relationshipPath(relationship, scene),
    kind: `kiva-${relationshipType}${own}`,
    style:
      style.length + cssCompiledStyles.length > 0 ? splitStyle([...cssCompiledStyles, ...style]) : undefined,
    line: dashes && ` stroke-dasharray="${dashes}"`,
    hasMutedLabel: relationshipType === 'include' || relationshipType === 'extend',
    writeMarks: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }, ink, stroke) =>
      writeUsecaseMarker(arrowTypeStart, sx, sy, sdx, sdy, ink, stroke) +
      writeUsecaseMarker(arrowTypeEnd, ex, ey, edx, edy, ink, stroke),
  }
}

function dashesOf({ internal, pattern, animate }: UsecaseDrawingEdge): string {
  if (internal) return '2 3'
  if (pattern === 'dotted') return '5 4'
  return animate ? '9 5' : ''
}
