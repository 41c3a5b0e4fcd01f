// The model of a use case diagram. All maps are in the order in which the text first mentions the elements.
import type { JsonKeyOrderByPointer } from './jsonTable.ts'
import type { TextSpan } from './usecaseErrorPositions.ts'
import type { RelationshipType, UseCaseShape, UsecaseStatement } from './usecaseSyntaxTree.ts'

interface Labeled {
  id: string
  label: string
  labelType: 'text' | 'markdown'
}

interface Styled {
  /** Elements can share this list, so it must not be modified. */
  classes: readonly string[]
  styles: string[]
}

interface UsecaseElement extends Labeled, Styled {
  business: boolean
  stereotype?: string
  /** Id of the system boundary that contains the element. */
  parentId?: string
}

export interface UsecaseActor extends UsecaseElement {
  /** Variant of the figure: a stick figure, an outline, a filled silhouette, or an icon in a frame. */
  type: 'normal' | 'hollow' | 'awesome' | 'icon'
  icon?: string
}

export interface UseCase extends UsecaseElement {
  shape: UseCaseShape
}

export interface SystemBoundary extends Labeled, Styled {
  type: 'rect' | 'package'
  members: string[]
}

export interface UsecaseRelationship extends Styled {
  id: string
  explicitId: boolean
  source: string
  target: string
  type: RelationshipType
  /** The values are described at `RelationshipRef.arrowType`. */
  arrowType: number
  minlen: number
  animate: boolean
  animation?: 'fast' | 'slow'
  label?: string
  labelType?: 'text' | 'markdown'
}

export interface UsecaseNote extends Labeled {
  target: string
}

export interface UsecaseJsonNode extends Styled {
  id: string
  value: unknown
  propertyOrder: JsonKeyOrderByPointer
}

export interface UsecaseClassDef {
  id: string
  styles: string[]
}

export class UsecaseModel {
  readonly type = 'usecase'
  readonly actors = new Map<string, UsecaseActor>()
  readonly useCases = new Map<string, UseCase>()
  readonly systemBoundaries = new Map<string, SystemBoundary>()
  readonly relationships: UsecaseRelationship[] = []
  readonly notes = new Map<string, UsecaseNote>()
  readonly jsonNodes = new Map<string, UsecaseJsonNode>()
  readonly classDefs = new Map<string, UsecaseClassDef>()
  direction = 'LR'
  title?: string
  accTitle = ''
  /** The description as written. `accDescr` is the same text without indentation. */
  accDescription = ''
  accDescr = ''
  /** The text that was parsed. All spans are offsets in this text. */
  source = ''
  headerSpan: TextSpan = [0, 0]
  /** An outline of the text, with the position of every statement. */
  statements: UsecaseStatement[] = []
}
