// Converts a use case diagram to the nodes and edges that are drawn.
import { createStringPool } from '../../reading/stringPool.ts'
import { removeOverriddenDeclarations } from '../../svg/shapeAndTextStyles.ts'
import { type JsonTableRow, jsonPointerEntries } from './jsonTable.ts'
import type { UsecaseActor, UsecaseModel, UsecaseRelationship } from './usecaseModel.ts'
import type { RelationshipType } from './usecaseSyntaxTree.ts'

/**
 * One type serves all five kinds of nodes, and the optional fields depend on the kind: `actorType`
 * is set for actors, `noteTarget` for notes, `jsonRows` for JSON tables and `boundaryType` for
 * system boundaries.
 */
export interface UsecaseDrawingNode {
  id: string
  label: string
  labelType: 'text' | 'markdown'
  shape: string
  isGroup: boolean
  padding: number
  cssClasses: string
  cssStyles: readonly string[]
  /** Styles of the node's classes. Nodes with the same classes share this list. */
  cssCompiledStyles: readonly string[]
  actorType?: UsecaseActor['type']
  business?: boolean
  icon?: string
  stereotype?: string
  parentId?: string
  noteTarget?: string
  jsonRows?: readonly JsonTableRow[]
  boundaryType?: 'rect' | 'package'
}

export interface UsecaseDrawingEdge {
  id: string
  start: string
  end: string
  relationshipType: RelationshipType | 'note'
  pattern: 'solid' | 'dotted'
  arrowTypeStart: string
  arrowTypeEnd: string
  classes: string
  style: readonly string[]
  cssCompiledStyles: readonly string[]
  animate: boolean
  animation?: 'fast' | 'slow'
  minlen: number
  explicitId: boolean
  /** Whether the edge connects a note with its element. */
  internal: boolean
  label?: string
  labelType?: 'text' | 'markdown'
}

export interface UsecaseDrawing {
  nodes: UsecaseDrawingNode[]
  edges: UsecaseDrawingEdge[]
}

const ACTOR_SHAPES = {
  normal: 'usecaseActor',
  hollow: 'usecaseActorHollow',
  awesome: 'usecaseActorAwesome',
  icon: 'usecaseActorIcon',
}

/** The index is the `arrowType` of the association. */
const ASSOCIATION_MARKERS: readonly (readonly [start: string, end: string])[] = [
  ['none', 'arrow_point'],
  ['arrow_point', 'none'],
  ['none', 'none'],
  ['none', 'arrow_circle'],
  ['none', 'arrow_cross'],
  ['arrow_circle', 'none'],
  ['arrow_cross', 'none'],
]

/**
 * Skips false and undefined, so that callers can pass conditions such as `business &&
 * 'usecase-business'` directly.
 */
const joinClassNames = (...names: readonly (string | false | undefined)[]) => names.filter(Boolean).join(' ')

export function usecaseToDrawing(model: UsecaseModel): UsecaseDrawing {
  // The resolver is created once per drawing and shared by nodes and edges, because its cache is
  // only valid for the class definitions of this model.
  const resolveClassStyles = createClassStyleResolver(model)
  const internString = createStringPool()
  const styleFields = (
    classes: readonly string[],
    styles: readonly string[],
    ...names: (string | false)[]
  ) => ({
    cssClasses: internString(joinClassNames('default', ...names, ...classes)),
    cssStyles: styles,
    cssCompiledStyles: resolveClassStyles(classes),
  })

  const actors = [...model.actors.values()].map((actor): UsecaseDrawingNode => {
    // Takes out the fields that get another name or form in the drawing. The rest, such as `id`,
    // `label`, `icon` and `parentId`, is copied as it is, so a field added to the model's actor
    // also ends up in the node.
    const { type, classes, styles, business, ...common } = actor
    const names = ['usecase-actor', `usecase-actor-${type}`, business && 'usecase-business']
    return {
      ...common,
      ...styleFields(classes, styles, ...names),
      business,
      actorType: type,
      shape: ACTOR_SHAPES[type],
      isGroup: false,
      padding: 10,
    }
  })
  const useCases = [...model.useCases.values()].map((useCase): UsecaseDrawingNode => {
    const { shape, classes, styles, business, ...common } = useCase
    const names = ['usecase-element', `usecase-${shape}`, business && 'usecase-business']
    // Only ellipses have a separate business shape. A business use case with the shape "rect"
    // stays a plain "rect" and is marked by its class and the `business` flag.
    const ellipseShape = business ? 'usecaseBusiness' : 'usecaseEllipse'
    return {
      ...common,
      ...styleFields(classes, styles, ...names),
      business,
      shape: shape === 'rect' ? 'rect' : ellipseShape,
      isGroup: false,
      padding: shape === 'rect' ? 10 : 20,
    }
  })
  // Notes have no classes or styles of their own, so only the styles of the class "default" can
  // apply to them.
  const notes = [...model.notes.values()].map(
    ({ target, ...common }): UsecaseDrawingNode => ({
      ...common,
      ...styleFields([], [], 'usecase-note'),
      noteTarget: target,
      shape: 'note',
      isGroup: false,
      padding: 10,
    }),
  )
  const tables = [...model.jsonNodes.values()].map(
    ({ id, value, propertyOrder, classes, styles }): UsecaseDrawingNode => ({
      id,
      label: id,
      labelType: 'text',
      ...styleFields(classes, styles, 'usecase-json-table'),
      jsonRows: jsonPointerEntries(value, propertyOrder),
      shape: 'usecaseJsonTable',
      isGroup: false,
      padding: 10,
    }),
  )
  // The fields are picked by name here, which leaves out `members`. In the drawing, membership is
  // expressed by the `parentId` of the contained elements.
  const boundaries = [...model.systemBoundaries.values()].map(
    ({ id, label, labelType, type, classes, styles }): UsecaseDrawingNode => ({
      id,
      label,
      labelType,
      ...styleFields(classes, styles, 'system-boundary', `system-boundary-${type}`),
      boundaryType: type,
      shape: 'usecaseSystemBoundary',
      isGroup: true,
      padding: 20,
    }),
  )
  // Each note yields a node and also this dotted edge to its target. The edge id is derived from
  // the note id: a note "n1" gets the edge "n1-edge".
  const noteLinks = [...model.notes.values()].map(
    ({ id, target }): UsecaseDrawingEdge => ({
      id: `${id}-edge`,
      start: id,
      end: target,
      relationshipType: 'note',
      pattern: 'dotted',
      arrowTypeStart: 'none',
      arrowTypeEnd: 'none',
      classes: 'default relationship relationship-note',
      style: [],
      cssCompiledStyles: resolveClassStyles([]),
      animate: false,
      minlen: 1,
      explicitId: false,
      internal: true,
    }),
  )
  return {
    nodes: [...actors, ...useCases, ...notes, ...tables, ...boundaries],
    edges: [
      ...model.relationships.map(each => toDrawingEdge(each, resolveClassStyles(each.classes))),
      ...noteLinks,
    ],
  }
}

function toDrawingEdge(
  relationship: UsecaseRelationship,
  cssCompiledStyles: readonly string[],
): UsecaseDrawingEdge {
  const { id, source, target, type, arrowType, classes, styles, animate, animation, minlen, explicitId } =
    relationship
  const isDependency = type === 'include' || type === 'extend'
  // An `arrowType` without an entry falls back to index 2, a line without markers. For example, 1
  // puts the point at the start, and 3 puts a circle at the end.
  let [arrowTypeStart, arrowTypeEnd] = ASSOCIATION_MARKERS[arrowType] ?? ASSOCIATION_MARKERS[2]!
  // Other relationships ignore `arrowType`: include and extend end in a point, and a
  // generalization ends in "extension".
  if (type !== 'association') {
    arrowTypeStart = 'none'
    arrowTypeEnd = isDependency ? 'arrow_point' : 'extension'
  }
  // Either field is enough to animate the edge. `animate` alone gives "edge-animation-fast", while
  // `animation` "slow" gives "edge-animation-slow" even if `animate` is false.
  const animationClass = (animate || animation !== undefined) && `edge-animation-${animation ?? 'fast'}`
  // This label is used for associations only. Include and extend edges show their type as the
  // label, and generalizations get none.
  const { label, labelType = 'text' } = relationship
  return {
    id,
    start: source,
    end: target,
    relationshipType: type,
    pattern: isDependency ? 'dotted' : 'solid',
    arrowTypeStart,
    arrowTypeEnd,
    classes: joinClassNames('default', 'relationship', `relationship-${type}`, ...classes, animationClass),
    style: styles,
    cssCompiledStyles,
    animate,
    ...(animation && { animation }),
    minlen,
    explicitId,
    internal: false,
    ...(isDependency && { label: type, labelType: 'text' as const }),
    ...(type === 'association' && label !== undefined && { label, labelType }),
  }
}

/**
 * Returns a function that resolves the styles of classes. Later classes override earlier ones. Nodes with the same
 * classes share the result.
 */
function createClassStyleResolver({
  classDefs,
}: UsecaseModel): (classes: readonly string[]) => readonly string[] {
  const cache = new Map<string, readonly string[]>()
  return classes => {
    // The order of the names is part of the key, because "a b" and "b a" can resolve to different
    // styles when both classes set the same property.
    const key = classes.join(' ')
    let styles = cache.get(key)
    if (!styles) {
      // "default" comes first so that the listed classes can override it. Names without a
      // definition contribute nothing, so an element may refer to an undefined class.
      styles = removeOverriddenDeclarations(
        ['default', ...classes].flatMap(name => classDefs.get(name)?.styles ?? []),
      )
      cache.set(key, styles)
    }
    return styles
  }
}
