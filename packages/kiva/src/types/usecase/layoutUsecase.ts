// From a use case diagram to its places.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { normalizeDirection } from '../../layout/cluster/geometry.ts'
import { layoutClusters, MANY_LINKS } from '../../layout/cluster/layoutClusters.ts'
import { configSection, configSize } from '../../reading/config.ts'
import { joinBoxes, type Scene, type SceneLink } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { styleReader } from '../../svg/style.ts'
import { crossFlat } from './flatCrossings.ts'
import { layoutUsecaseLabel, measureNode, type UsecaseBox } from './measureUsecase.ts'
import type { UsecaseModel } from './model.ts'
import { type UsecaseDrawingEdge, usecaseToDrawing } from './usecaseGraph.ts'

export interface Relationship extends SceneLink {
  edge: UsecaseDrawingEdge
}

export interface UsecaseScene extends Scene {
  nodes: UsecaseBox[]
  edges: Relationship[]
  /** Lines that travel far run on one each. */
  levels: boolean
  /** Of the whole layout. */
  width: number
  height: number
}

export function layoutUsecase(
  model: UsecaseModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  levels = false,
): UsecaseScene {
  const basics = drawingBasics(options)
  const { measurer, smallSize } = basics
  const drawing = usecaseToDrawing(model)
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const indexOf = new Map(drawing.nodes.map(({ id }, index) => [id, index]))
  const styleOf = styleReader()
  const nodes = drawing.nodes.map((node, index) => {
    const style = styleOf(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    const measured = measureNode(node, style, basics)
    Object.assign(measured.box, { parent: indexOf.get(node.parentId ?? '') ?? -1, seq: index })
    return measured
  })
  const edges = drawing.edges.flatMap((edge): Relationship[] => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    if (src === undefined || dst === undefined) return []
    const isDependency = edge.relationshipType === 'include' || edge.relationshipType === 'extend'
    const text = isDependency ? `«${edge.label}»` : edge.label
    const label = layoutUsecaseLabel(text, edge.labelType === 'markdown', measurer, smallSize, 200)
    const joined = joinBoxes({ nodes, direction }, src, dst, label)
    joined.link.minlen = edge.minlen
    return [{ ...joined, edge }]
  })
  const section = configSection(config, 'usecase')
  const links = edges.map(({ link }) => link)
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    links,
    direction,
    {
      nodeSep: configSize(section, 'nodeSpacing', 32),
      edgeSep: 16,
      rankSep: configSize(section, 'rankSpacing', 72),
      portSep: 20,
      levels,
    },
  )
  if (!levels && links.length >= MANY_LINKS && crossFlat(links, direction))
    return layoutUsecase(model, config, options, topDown, true)
  return { nodes, edges, direction, levels, ...size }
}
