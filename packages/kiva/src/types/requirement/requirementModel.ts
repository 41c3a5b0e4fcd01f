// The model of a requirement diagram. All maps keep the order of the text, which is also the order in the drawing.
import { KivaError } from '../../contract/diagramError.ts'
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'

interface StyledRecord {
  name: string
  /** CSS declarations. */
  cssStyles: string[]
  /** Names of CSS classes. The first is always "default". */
  classes: string[]
}

export interface ParsedRequirement extends StyledRecord {
  /** Type of the requirement as shown in the drawing, such as "Functional Requirement". */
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
  /** Names of the two ends. There may be no requirement or element with that name. */
  src: string
  dst: string
}

interface RequirementStyleClass {
  id: string
  styles: string[]
  textStyles: string[]
}

/**
 * Maximum number of CSS declarations that are copied to requirements and elements. It is also the maximum number of CSS
 * classes that are assigned to them.
 */
const MAX_COPIES = 1_000_000

export class RequirementModel extends BaseDiagramModel {
  readonly type = 'requirement'
  direction = 'TB'
  readonly requirements = new Map<string, ParsedRequirement>()
  readonly elements = new Map<string, ParsedRequirementElement>()
  readonly relations: RelationshipRecord[] = []
  readonly classes = new Map<string, RequirementStyleClass>()

  /** Fields of the requirement or element that is being parsed. */
  newId = ''
  newText = ''
  newRisk = ''
  newVerifyMethod = ''
  newElementType = ''
  newDocRef = ''

  styleCopies = 0
  private assignedClassCount = 0
  private readonly recordsByClass = new Map<string, Set<StyledRecord>>()

  setDirection(direction: string): void {
    this.direction = direction
  }

  // ---- Requirements, elements and relationships

  setNewReqId(requirementId: string): void {
    this.newId = requirementId
  }

  setNewReqText(requirementText: string): void {
    this.newText = requirementText
  }

  setNewReqRisk(requirementRisk: string): void {
    this.newRisk = requirementRisk
  }

  setNewReqVerifyMethod(requirementVerificationMethod: string): void {
    this.newVerifyMethod = requirementVerificationMethod
  }

  /** If the name already exists, the first definition is kept. */
  addRequirement(name: string, type: string): ParsedRequirement {
    const { newId: requirementId, newText: text, newRisk: risk, newVerifyMethod: verifyMethod } = this
    let record = this.requirements.get(name)
    if (!record) {
      record = { name, type, requirementId, text, risk, verifyMethod, cssStyles: [], classes: [] }
      this.requirements.set(name, record)
      this.addCssClass(record, 'default')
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

  addElement(name: string): ParsedRequirementElement {
    let record = this.elements.get(name)
    if (!record) {
      record = { name, type: this.newElementType, docRef: this.newDocRef, cssStyles: [], classes: [] }
      this.elements.set(name, record)
      this.addCssClass(record, 'default')
    }
    this.newElementType = this.newDocRef = ''
    return record
  }

  addRelationship(type: string, src: string, dst: string): void {
    this.relations.push({ type, src, dst })
  }

  node(name: string): ParsedRequirement | ParsedRequirementElement | undefined {
    return this.requirements.get(name) ?? this.elements.get(name)
  }

  // ---- Styles. They only affect requirements and elements that are already defined.

  /** Adds CSS declarations to requirements and elements. Stops at the first unknown name. */
  setCssStyle(nodeNames: readonly string[], cssDeclarations: readonly string[]): void {
    for (const name of nodeNames) {
      const node = this.node(name)
      if (!node) return
      this.copy(node.cssStyles, splitDeclarations(cssDeclarations))
    }
  }

  /** Assigns CSS classes to requirements and elements. Ignores unknown names. */
  setClass(nodeNames: readonly string[], cssClassNames: readonly string[]): void {
    for (const node of nodeNames.flatMap(name => this.node(name) ?? []))
      for (const className of cssClassNames) {
        if (++this.assignedClassCount > MAX_COPIES) throw tooManyStylesError()
        this.addCssClass(node, className)
        const styleClass = this.classes.get(className)
        if (styleClass) this.copy(node.cssStyles, styleClass.styles)
      }
  }

  private addCssClass(node: StyledRecord, className: string): void {
    node.classes.push(className)
    const records = this.recordsByClass.get(className)
    if (records) records.add(node)
    else this.recordsByClass.set(className, new Set([node]))
  }

  defineClass(cssClassNames: readonly string[], cssDeclarations: readonly string[]): void {
    for (const id of cssClassNames) {
      const styleClass = this.classes.get(id) ?? { id, styles: [], textStyles: [] }
      this.classes.set(id, styleClass)
      for (const declaration of cssDeclarations) {
        if (declaration.includes('color')) styleClass.textStyles.push(declaration.replace('fill', 'bgFill'))
        styleClass.styles.push(declaration)
      }
      for (const node of this.recordsByClass.get(id) ?? [])
        this.copy(node.cssStyles, splitDeclarations(cssDeclarations))
    }
  }

  /** Adds the declarations to the styles of a requirement or element, within the limit for the complete diagram. */
  copy(targetStyles: string[], declarationsToAppend: readonly string[]): void {
    if (this.styleCopies + declarationsToAppend.length > MAX_COPIES) throw tooManyStylesError()
    this.styleCopies += declarationsToAppend.length
    for (const declaration of declarationsToAppend) targetStyles.push(declaration)
  }
}

const splitDeclarations = (declarations: readonly string[]) => declarations.flatMap(each => each.split(','))

function tooManyStylesError(): KivaError {
  return new KivaError('Requirement diagram applies too many style declarations.', 'limit', {
    type: 'requirement',
  })
}
