// A requirement diagram, as its text describes it. Maps keep the order of the text, which the drawing follows.
import { KivaError } from '../../contract/error.ts'
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'

/**
 * Stores what the parser reads from a requirement diagram and applies styles to it along the way.
 * The setters for single fields fill pending values, which the next addRequirement or addElement
 * moves into a record and clears, so they must be called first. Styles are copied into the records
 * at the time of the call. An index from class names to records lets a class that is defined later
 * still reach the records that carry it. Two counters limit how much styling one diagram can
 * cause.
 */
interface StyledRecord {
  name: string
  /** Declarations. */
  cssStyles: string[]
  /** "default" first. */
  classes: string[]
}

export interface ParsedRequirement extends StyledRecord {
  /** What kind of requirement it is, as it is shown. */
  type: string
  requirementId: string
  text: string
  risk: string
  verifyMethod: string
}

export interface ParsedRequirementElement extends StyledRecord {
  type: string
  docRef: string
}

interface RelationshipRecord {
  type: string
  /** Names that may be those of no requirement and no element. */
  src: string
  dst: string
}

interface RequirementStyleClass {
  id: string
  styles: string[]
  textStyles: string[]
}

/** For declarations that reach requirements, and for classes that they carry. */
const MAX_COPIES = 1_000_000

export class RequirementModel extends BaseDiagramModel {
  readonly type = 'requirement'
  direction = 'TB'
  readonly requirements = new Map<string, ParsedRequirement>()
  readonly elements = new Map<string, ParsedRequirementElement>()
  readonly relations: RelationshipRecord[] = []
  readonly classes = new Map<string, RequirementStyleClass>()

  /** What was read of the one that is being defined. */
  newId = ''
  newText = ''
  newRisk = ''
  newVerifyMethod = ''
  newElementType = ''
  newDocRef = ''

  /**
   * Total of the declarations copied so far, over all records. It never decreases.
   */
  styleCopies = 0
  /**
   * Counts pairs of node and class in setClass. The "default" class that each new record gets
   * isn't counted.
   */
  private assignedClassCount = 0
  /**
   * Also holds classes that have no definition yet, so that defineClass can find their records.
   */
  private readonly recordsByClass = new Map<string, Set<StyledRecord>>()

  setDirection(direction: string): void {
    this.direction = direction
  }

  // ---- Requirements, elements and what joins them

  setNewReqId(id: string): void {
    this.newId = id
  }

  setNewReqText(text: string): void {
    this.newText = text
  }

  setNewReqRisk(risk: string): void {
    this.newRisk = risk
  }

  setNewReqVerifyMethod(method: string): void {
    this.newVerifyMethod = method
  }

  /** The first definition of a name holds. */
  addRequirement(name: string, type: string): ParsedRequirement {
    const { newId: requirementId, newText: text, newRisk: risk, newVerifyMethod: verifyMethod } = this
    let record = this.requirements.get(name)
    if (!record) {
      record = { name, type, requirementId, text, risk, verifyMethod, cssStyles: [], classes: [] }
      this.requirements.set(name, record)
      // This registers the class but copies no styles. A definition of "default" that follows will
      // reach the record through recordsByClass.
      this.assignClass(record, 'default')
    }
    // Cleared even if the name was already known, or the values of a repeated definition would
    // leak into the next requirement.
    this.newId = this.newText = this.newRisk = this.newVerifyMethod = ''
    return record
  }

  setNewElementType(type: string): void {
    this.newElementType = type
  }

  setNewElementDocRef(docRef: string): void {
    this.newDocRef = docRef
  }

  /**
   * Works as addRequirement does: a known name keeps its first record, and the pending values are
   * cleared either way.
   */
  addElement(name: string): ParsedRequirementElement {
    let record = this.elements.get(name)
    if (!record) {
      record = { name, type: this.newElementType, docRef: this.newDocRef, cssStyles: [], classes: [] }
      this.elements.set(name, record)
      this.assignClass(record, 'default')
    }
    this.newElementType = this.newDocRef = ''
    return record
  }

  addRelationship(type: string, src: string, dst: string): void {
    this.relations.push({ type, src, dst })
  }

  node(name: string): ParsedRequirement | ParsedRequirementElement | undefined {
    // Requirements and elements have separate maps and can share a name. The requirement then
    // wins, so styles for that name don't reach the element.
    return this.requirements.get(name) ?? this.elements.get(name)
  }

  // ---- Styles. They reach only what is defined by then.

  /** Names after one that is unknown get nothing. */
  setCssStyle(names: readonly string[], declarations: readonly string[]): void {
    for (const name of names) {
      const node = this.node(name)
      if (!node) return
      this.copy(node.cssStyles, splitDeclarations(declarations))
    }
  }

  setClass(names: readonly string[], classNames: readonly string[]): void {
    // Unknown names are dropped and the names after them still count, unlike in setCssStyle.
    for (const node of names.flatMap(name => this.node(name) ?? []))
      for (const className of classNames) {
        if (++this.assignedClassCount > MAX_COPIES) throw tooManyStylesError()
        this.assignClass(node, className)
        // If the class has no definition yet, nothing is copied now. assignClass has registered
        // the node, so defineClass will copy the styles later.
        const styleClass = this.classes.get(className)
        if (styleClass) this.copy(node.cssStyles, styleClass.styles)
      }
  }

  /**
   * Assigning a class twice lists it twice in the node, but the Set holds the node once, so a
   * later definition is copied to it once.
   */
  private assignClass(node: StyledRecord, className: string): void {
    node.classes.push(className)
    const records = this.recordsByClass.get(className)
    if (records) records.add(node)
    else this.recordsByClass.set(className, new Set([node]))
  }

  defineClass(classNames: readonly string[], declarations: readonly string[]): void {
    for (const id of classNames) {
      // A repeated definition adds to the class instead of replacing it. Just the new declarations
      // are then copied to the records, which got the earlier ones before.
      const styleClass = this.classes.get(id) ?? { id, styles: [], textStyles: [] }
      this.classes.set(id, styleClass)
      for (const declaration of declarations) {
        // "color:#333" goes into both lists, "stroke:#333" into styles alone.
        if (declaration.includes('color')) styleClass.textStyles.push(declaration.replace('fill', 'bgFill'))
        styleClass.styles.push(declaration)
      }
      for (const node of this.recordsByClass.get(id) ?? [])
        this.copy(node.cssStyles, splitDeclarations(declarations))
    }
  }

  copy(targetStyles: string[], declarations: readonly string[]): void {
    // Checked before anything is added, so a rejected batch leaves the target unchanged. At
    // 999,999 copies one more declaration fits, but two throw.
    if (this.styleCopies + declarations.length > MAX_COPIES) throw tooManyStylesError()
    this.styleCopies += declarations.length
    // Pushes one at a time, because spreading a very long list into one call can exceed the
    // engine's argument limit.
    for (const declaration of declarations) targetStyles.push(declaration)
  }
}

/**
 * Turns ["fill:red,color:blue"] into ["fill:red", "color:blue"].
 */
const splitDeclarations = (declarations: readonly string[]) => declarations.flatMap(each => each.split(','))

function tooManyStylesError(): KivaError {
  return new KivaError('Requirement diagram applies too many style declarations.', 'limit', {
    type: 'requirement',
  })
}
