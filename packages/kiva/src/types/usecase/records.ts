// What the grammar of use case diagrams reads, before anything of it is checked.
import type { TextSpan } from './positions.ts'

export interface UsecaseLabel {
  text: string
  type: 'text' | 'markdown'
  span: TextSpan
}

export interface MetadataProperty {
  key: string
  value: string | boolean
  span: TextSpan
  keySpan: TextSpan
  valueSpan: TextSpan
}

export interface NodeRef {
  id: string
  label: UsecaseLabel
  span: TextSpan
  /** The id was made from a quoted label. */
  generated: boolean
  classes: string[]
  classSpans: TextSpan[]
  /** More than a name: it has a shape, metadata or a stereotype. */
  explicit: boolean
  /** With all that belongs to it. */
  nodeSpan: TextSpan
  shape?: UseCaseShape
  metadata?: MetadataProperty[]
  stereotype?: string
  stereotypeSpan?: TextSpan
}

export type UseCaseShape = 'ellipse' | 'rect'
export type RelationshipType = 'association' | 'include' | 'extend' | 'generalization'

export interface RelationshipRef {
  type: RelationshipType
  /** Which marks it has: 0 to 2 a point at its target, at its source, or none; 3 to 6 circles and crosses. */
  arrowType: number
  minlen: number
  target: NodeRef
  span: TextSpan
  explicitId?: string
  explicitIdSpan?: TextSpan
  label?: UsecaseLabel
}

// ---- The outline: a record for each statement

type MetadataSummary = Omit<MetadataProperty, 'value'>

export interface NodeMention {
  id: string
  span: TextSpan
  idSpan: TextSpan
  labelSpan?: TextSpan
  defines?: true
  stereotypeSpan?: TextSpan
  metadata?: MetadataSummary[]
  classSpans?: TextSpan[]
}

export interface EdgeMention {
  id: string
  span: TextSpan
  idSpan?: TextSpan
  labelSpan?: TextSpan
  metadata?: MetadataSummary[]
}

export interface UsecaseStatement {
  kind: string
  span: TextSpan
  nodes?: NodeMention[]
  edges?: EdgeMention[]
  metadata?: MetadataSummary[]
  classSpans?: TextSpan[]
  ref?: string
  refSpan?: TextSpan
  group?: string
  idSpan?: TextSpan
  titleSpan?: TextSpan
  endSpan?: TextSpan
  children?: UsecaseStatement[]
}

// ---- Declarations and references

export interface UsecaseBoundaryDecl {
  id: string
  label: UsecaseLabel
  span: TextSpan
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
  span: TextSpan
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
  idSpan?: TextSpan
}

interface TargetReference {
  target: string
  span: TextSpan
}

export interface MetadataDeclaration extends TargetReference {
  properties: MetadataProperty[]
  /** Its record in the outline. */
  statement: UsecaseStatement
}

export interface ParsedUsecase {
  elements: UsecaseElementDecl[]
  boundaries: UsecaseBoundaryDecl[]
  jsons: UsecaseJsonDecl[]
  relationships: UsecaseRelationshipDecl[]
  notes: (TargetReference & { label: UsecaseLabel })[]
  metadata: MetadataDeclaration[]
  classes: { targets: { id: string; span: TextSpan }[]; classes: string[] }[]
  styles: (TargetReference & { styles: string[] })[]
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
