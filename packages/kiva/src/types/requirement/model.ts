// A requirement diagram, as its text describes it. Maps keep the order of the text, which the drawing follows.
import { KivaError } from '../../contract/error.ts'
import { DescribedModel } from '../../reading/describedModel.ts'

interface StyledRecord {
  name: string
  /** Declarations. */
  cssStyles: string[]
  /** "default" first. */
  classes: string[]
}

export interface RequirementRecord extends StyledRecord {
  /** What kind of requirement it is, as it is shown. */
  type: string
  requirementId: string
  text: string
  risk: string
  verifyMethod: string
}

export interface ElementRecord extends StyledRecord {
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
const MOST_COPIES = 1_000_000

export class RequirementModel extends DescribedModel {
  readonly type = 'requirement'
  direction = 'TB'
  readonly requirements = new Map<string, RequirementRecord>()
  readonly elements = new Map<string, ElementRecord>()
  readonly relations: RelationshipRecord[] = []
  readonly classes = new Map<string, RequirementStyleClass>()

  /** What was read of the one that is being defined. */
  newId = ''
  newText = ''
  newRisk = ''
  newVerifyMethod = ''
  newElementType = ''
  newDocRef = ''

  styleCopies = 0
  private classCopies = 0
  private readonly withClass = new Map<string, Set<StyledRecord>>()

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
  addRequirement(name: string, type: string): RequirementRecord {
    const { newId: requirementId, newText: text, newRisk: risk, newVerifyMethod: verifyMethod } = this
    let record = this.requirements.get(name)
    if (!record) {
      record = { name, type, requirementId, text, risk, verifyMethod, cssStyles: [], classes: [] }
      this.requirements.set(name, record)
      this.tag(record, 'default')
    }
    this.newId = this.newText = this.newRisk = this.newVerifyMethod = ''
    return record
  }

  setNewElementType(type: string): void {
    this.newElementType = type
  }

  setNewElementDocRef(docRef: string): void {
    this.newDocRef = docRef
  }

  addElement(name: string): ElementRecord {
    let record = this.elements.get(name)
    if (!record) {
      record = { name, type: this.newElementType, docRef: this.newDocRef, cssStyles: [], classes: [] }
      this.elements.set(name, record)
      this.tag(record, 'default')
    }
    this.newElementType = this.newDocRef = ''
    return record
  }

  addRelationship(type: string, src: string, dst: string): void {
    this.relations.push({ type, src, dst })
  }

  node(name: string): RequirementRecord | ElementRecord | undefined {
    return this.requirements.get(name) ?? this.elements.get(name)
  }

  // ---- Styles. They reach only what is defined by then.

  /** Names after one that is unknown get nothing. */
  setCssStyle(names: readonly string[], declarations: readonly string[]): void {
    for (const name of names) {
      const node = this.node(name)
      if (!node) return
      this.copy(node.cssStyles, split(declarations))
    }
  }

  setClass(names: readonly string[], classNames: readonly string[]): void {
    for (const node of names.flatMap(name => this.node(name) ?? []))
      for (const className of classNames) {
        if (++this.classCopies > MOST_COPIES) throw tooManyStyles()
        this.tag(node, className)
        const styleClass = this.classes.get(className)
        if (styleClass) this.copy(node.cssStyles, styleClass.styles)
      }
  }

  private tag(node: StyledRecord, className: string): void {
    node.classes.push(className)
    const carriers = this.withClass.get(className)
    if (carriers) carriers.add(node)
    else this.withClass.set(className, new Set([node]))
  }

  defineClass(ids: readonly string[], declarations: readonly string[]): void {
    for (const id of ids) {
      const styleClass = this.classes.get(id) ?? { id, styles: [], textStyles: [] }
      this.classes.set(id, styleClass)
      for (const declaration of declarations) {
        if (declaration.includes('color')) styleClass.textStyles.push(declaration.replace('fill', 'bgFill'))
        styleClass.styles.push(declaration)
      }
      for (const node of this.withClass.get(id) ?? []) this.copy(node.cssStyles, split(declarations))
    }
  }

  copy(target: string[], declarations: readonly string[]): void {
    if (this.styleCopies + declarations.length > MOST_COPIES) throw tooManyStyles()
    this.styleCopies += declarations.length
    for (const declaration of declarations) target.push(declaration)
  }
}

const split = (declarations: readonly string[]) => declarations.flatMap(each => each.split(','))

function tooManyStyles(): KivaError {
  return new KivaError('Requirement diagram applies too many style declarations.', 'limit', {
    type: 'requirement',
  })
}
