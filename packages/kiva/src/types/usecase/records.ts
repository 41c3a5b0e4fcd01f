// What the grammar of use case diagrams reads, before anything of it is checked.
import type { Span } from './positions.ts'

export interface UsecaseLabel {
  text: string
  type: 'text' | 'markdown'
  span: Span
}

export interface MetadataProperty {
  key: string
  value: string | boolean
  span: Span
  keySpan: Span
  valueSpan: Span
}

export interface NodeRef {
  id: string
  label: UsecaseLabel
  span: Span
  /** The id was made from a quoted label. */
  generated: boolean
  classes: string[]
  classSpans: Span[]
  /** More than a name: it has a shape, metadata or a stereotype. */
  explicit: boolean
  /** With all that belongs to it. */
  nodeSpan: Span
  shape?: UseCaseShape
  metadata?: MetadataProperty[]
  stereotype?: string
  stereotypeSpan?: Span
}

export type UseCaseShape = 'ellipse' | 'rect'
export type RelationshipType = 'association' | 'include' | 'extend' | 'generalization'

export interface RelationshipRef {
  type: RelationshipType
  /** Which marks it has: 0 to 2 a point at its target, at its source, or none; 3 to 6 circles and crosses. */
  arrowType: number
  minlen: number
  target: NodeRef
  span: Span
  explicitId?: string
  explicitIdSpan?: Span
  label?: UsecaseLabel
}

// ---- The outline: a record for each statement

type MetadataSummary = Omit<MetadataProperty, 'value'>

export interface NodeMention {
  id: string
  span: Span
  idSpan: Span
  labelSpan?: Span
  defines?: true
  stereotypeSpan?: Span
  metadata?: MetadataSummary[]
  classSpans?: Span[]
}

export interface EdgeMention {
  id: string
  span: Span
  idSpan?: Span
  labelSpan?: Span
  metadata?: MetadataSummary[]
}

export interface UsecaseStatement {
  kind: string
  span: Span
  nodes?: NodeMention[]
  edges?: EdgeMention[]
  metadata?: MetadataSummary[]
  classSpans?: Span[]
  ref?: string
  refSpan?: Span
  group?: string
  idSpan?: Span
  titleSpan?: Span
  endSpan?: Span
  children?: UsecaseStatement[]
}

// ---- Declarations and references

export interface UsecaseBoundaryDecl {
  id: string
  label: UsecaseLabel
  span: Span
  generated: boolean
  classes: string[]
}

export interface UsecaseElementDecl extends UsecaseBoundaryDecl {
  kind: 'actor' | 'usecase'
  parent?: UsecaseBoundaryDecl
  shape?: UseCaseShape
  metadata?: MetadataProperty[]
  stereotype?: string
}

export interface UsecaseJsonDecl {
  id: string
  value: unknown
  /** The keys of each object as they are written, by its JSON pointer. */
  propertyOrder: ReadonlyMap<string, readonly string[]>
  span: Span
  classes: string[]
}

export interface UsecaseEndpoint extends Pick<NodeRef, 'id' | 'label' | 'span' | 'generated'> {
  /** The node is declared here. */
  declares: boolean
  /** It carries classes. */
  classed: boolean
}

export interface UsecaseRelationshipDecl
  extends Omit<RelationshipRef, 'target' | 'explicitId' | 'explicitIdSpan'> {
  source: UsecaseEndpoint
  target: UsecaseEndpoint
  id?: string
  idSpan?: Span
}

interface Targeted {
  target: string
  span: Span
}

export interface MetadataDecl extends Targeted {
  properties: MetadataProperty[]
  /** Its record in the outline. */
  statement: UsecaseStatement
}

export interface ParsedUsecase {
  elements: UsecaseElementDecl[]
  boundaries: UsecaseBoundaryDecl[]
  jsons: UsecaseJsonDecl[]
  relationships: UsecaseRelationshipDecl[]
  notes: (Targeted & { label: UsecaseLabel })[]
  metadata: MetadataDecl[]
  classes: { targets: { id: string; span: Span }[]; classes: string[] }[]
  styles: (Targeted & { styles: string[] })[]
  classDefs: { ids: string[]; styles: string[] }[]
  direction?: string
  accTitle: string
  accDescription: string
}

export const newParsedUsecase = (): ParsedUsecase => ({
  elements: [],
  boundaries: [],
  jsons: [],
  relationships: [],
  notes: [],
  metadata: [],
  classes: [],
  styles: [],
  classDefs: [],
  accTitle: '',
  accDescription: '',
})
