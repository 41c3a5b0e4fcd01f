// Measures the elements of a use case diagram, and lays them out together with their relationships.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { layoutClusters, MIN_LINKS_FOR_CROWDED_LAYOUT } from '../../layout/cluster/layoutClusters.ts'
import { normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import { readConfigSection, readConfigSize } from '../../reading/config.ts'
import { createMeasuredEdge, type GraphLayout, type MeasuredGraphEdge } from '../../scene/graphLayout.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { createElementStyleResolver } from '../../svg/shapeAndTextStyles.ts'
import { hasCrossingsAtShallowAngles } from './hasCrossingsAtShallowAngles.ts'
import { layoutUsecaseLabel, measureUsecaseNode, type UsecaseBox } from './measureUsecase.ts'
import { usecaseMarkerKind } from './spreadUsecasePorts.ts'
import { type UsecaseDrawingEdge, usecaseToDrawing } from './usecaseDrawing.ts'
import type { UsecaseModel } from './usecaseModel.ts'

/**
 * Keeps the drawing edge beside its measured geometry, so that code that has only the layout
 * result can still read the relationship it belongs to.
 */
export interface PositionedRelationship extends MeasuredGraphEdge {
  edge: UsecaseDrawingEdge
}

/**
 * The result of `layoutUsecase`. An edge refers to its ends by index into `nodes`, so the list
 * can't be reordered or filtered on its own.
 */
export interface PositionedUsecaseDiagram extends GraphLayout {
  nodes: UsecaseBox[]
  edges: PositionedRelationship[]
  /** Whether each line that runs far sideways has its own level between two rows of nodes. */
  usesTrackLevels: boolean
  /** Size of the complete layout. */
  width: number
  height: number
}

/**
 * Measures all nodes and relationships, then passes their boxes and links to the cluster layout.
 * The boxes and links given to the layout are the same objects that the returned `nodes` and
 * `edges` hold. `topDown` overrides the direction of the model.
 */
export function layoutUsecase(
  model: UsecaseModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  usesTrackLevels = false,
): PositionedUsecaseDiagram {
  const settings = resolveDrawingSettings(options)
  const { measurer, smallSize } = settings
  const drawing = usecaseToDrawing(model)
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const indexOf = new Map(drawing.nodes.map(({ id }, index) => [id, index]))
  const resolveStyle = createElementStyleResolver()
  const nodes = drawing.nodes.map((node, index) => {
    const style = resolveStyle(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    const measured = measureUsecaseNode(node, style, settings)
    // `parent` is an index into the same list, or -1 if the node has no parent among the nodes. It
    // can point to a later node, because `indexOf` is complete before measuring starts.
    Object.assign(measured.box, { parent: indexOf.get(node.parentId ?? '') ?? -1, seq: index })
    return measured
  })
  const edges = drawing.edges.flatMap((edge): PositionedRelationship[] => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    // A relationship with an end that isn't a drawn node is left out, because its link needs two
    // valid indexes. The check is against undefined because index 0 is valid.
    if (src === undefined || dst === undefined) return []
    const isDependency = edge.relationshipType === 'include' || edge.relationshipType === 'extend'
    // Labels of dependencies get guillemets before they are measured, so that their width counts:
    // "include" becomes "«include»".
    const text = isDependency ? `«${edge.label}»` : edge.label
    const label = layoutUsecaseLabel(text, edge.labelType === 'markdown', measurer, smallSize, 200)
    const measuredEdge = createMeasuredEdge({ nodes, direction }, src, dst, label)
    measuredEdge.link.minlen = edge.minlen
    measuredEdge.link.markers = [usecaseMarkerKind(edge.arrowTypeStart), usecaseMarkerKind(edge.arrowTypeEnd)]
    return [{ ...measuredEdge, edge }]
  })
  const section = readConfigSection(config, 'usecase')
  const links = edges.map(({ link }) => link)
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    links,
    direction,
    {
      nodeSep: readConfigSize(section, 'nodeSpacing', 32),
      edgeSep: 16,
      rankSep: readConfigSize(section, 'rankSpacing', 72),
      portSep: 20,
      levels: usesTrackLevels,
    },
  )
  // Tries the plain layout first, and repeats everything with track levels only if there are
  // enough links and some cross at shallow angles. The second call measures the model again, so it
  // starts with new boxes and links. It passes true for `usesTrackLevels`, which skips this check
  // and ends the recursion after one repeat.
  if (
    !usesTrackLevels &&
    links.length >= MIN_LINKS_FOR_CROWDED_LAYOUT &&
    hasCrossingsAtShallowAngles(links, direction)
  )
    return layoutUsecase(model, config, options, topDown, true)
  return { nodes, edges, direction, usesTrackLevels, ...size }
}
