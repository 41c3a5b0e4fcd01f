// The model of a state diagram: all statements, and maps of the states and style classes that are declared at the top
// level.
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'
import {
  docDirection,
  isDirectionStatement,
  replaceStartAndEndMarkers,
  type StateDiagramStatement,
  type StateDocument,
  type StateNote,
  type StateStatement,
  type StateType,
  statementsOfAllLevels,
} from './stateDiagramStatements.ts'
import { type StateGraph, stateToGraph } from './stateGraph.ts'

export interface StateRecord {
  stmt: 'state'
  id: string
  descriptions: string[]
  type: StateType
  doc?: StateDocument
  note?: StateNote
  classes: string[]
  /** Style declarations. States that were styled by the same statement share this list, so it must not be modified. */
  styles: readonly string[]
  textStyles: string[]
}

export interface StateStyleClass {
  id: string
  styles: string[]
  textStyles: string[]
}

export interface StateRelation {
  id1: string
  id2: string
  relationTitle: string
}

/** `url` and `tooltip` still include the quotes from the text of the diagram. */
export interface StateLink {
  url: string
  tooltip: string
}

export class StateDiagramModel extends BaseDiagramModel {
  readonly type = 'state'
  rootDoc: StateDocument = []
  /**
   * `states`, `relations` and `classes` only contain what is declared at the top level. The contents of composite
   * states are in `rootDoc` and `graph`.
   */
  states = new Map<string, StateRecord>()
  relations: StateRelation[] = []
  classes = new Map<string, StateStyleClass>()
  readonly links = new Map<string, StateLink>()
  graph: StateGraph = { nodes: [], edges: [] }
  dividerCount = 0

  setRootDoc(document: StateDocument): void {
    this.rootDoc = document
    this.translate()
    this.extract(document)
  }

  /** Replaces each "[*]" with an id, and splits composite states into regions. */
  translate(): void {
    replaceStartAndEndMarkers(this.rootDoc, () => this.getDividerId())
  }

  /** Fills `states`, `relations`, `classes` and `graph` with the statements of a document or composite state. */
  extract(sourceOfStates: StateDocument | StateStatement): void {
    const document = Array.isArray(sourceOfStates) ? sourceOfStates : (sourceOfStates.doc ?? [])
    this.states = new Map()
    this.relations = []
    this.classes = new Map()
    for (const statement of document) if (typeof statement !== 'string') this.applyStatement(statement)
    // Styles inside composite states aren't in the maps of this model, but are drawn, too.
    const allLevels = new StateDiagramModel()
    for (const statement of statementsOfAllLevels(document)) allLevels.applyStatement(statement)
    this.graph = stateToGraph(document, allLevels.states, allLevels.classes)
  }

  private applyStatement(statement: StateDiagramStatement): void {
    switch (statement.stmt) {
      case 'state':
        this.addStateStatement(statement)
        break
      case 'relation':
        this.addRelation(statement.state1, statement.state2, statement.description)
        break
      case 'classDef':
        this.addStyleClass(statement.id.trim(), statement.classes)
        break
      case 'style': {
        const styles = statement.styleClass.split(',').map(style => style.replaceAll(';', '').trim())
        for (const record of this.named(statement.id.trim())) record.styles = styles
        break
      }
      case 'applyClass':
        this.setCssClass(statement.id.trim(), statement.styleClass)
        break
      case 'click':
        this.addLink(statement.id.id, statement.url, statement.tooltip)
    }
  }

  // ---- States

  addState(
    untrimmedId: string,
    type: StateType = 'default',
    doc?: StateDocument,
    descriptions?: string | readonly string[],
    note?: StateNote,
    classes: readonly string[] = [],
  ): void {
    const id = untrimmedId.trim()
    let record = this.states.get(id)
    if (!record) {
      record = { stmt: 'state', id, descriptions: [], type, classes: [], styles: [], textStyles: [] }
      this.states.set(id, record)
    }
    if (doc) record.doc ??= doc
    if (note) record.note = note
    if (descriptions) for (const text of [descriptions].flat()) this.addDescription(id, text.trim())
    for (const name of classes) this.setCssClass(id, name.trim())
  }

  private addStateStatement({ id, type, doc, description, note, classes }: StateStatement): void {
    this.addState(id, type, doc, description, note, classes)
  }

  getState(id: string): StateRecord | undefined {
    return this.states.get(id)
  }

  addDescription(id: string, text: string): void {
    this.states.get(id)?.descriptions.push(text.startsWith(':') ? text.slice(1).trim() : text)
  }

  addRelation(from: StateStatement, to: StateStatement, transitionTitle = ''): void {
    this.addStateStatement(from)
    this.addStateStatement(to)
    this.relations.push({ id1: from.id.trim(), id2: to.id.trim(), relationTitle: transitionTitle })
  }

  // ---- Styles and links

  /** Returns the states with the given ids, and creates those that don't exist yet. */
  named(idsToFindOrCreate: string): StateRecord[] {
    return idsToFindOrCreate.split(',').map(id => {
      if (!this.states.has(id)) this.addState(id)
      return (this.states.get(id) ?? this.states.get(id.trim()))!
    })
  }

  addStyleClass(className: string, styles = ''): void {
    const styleClass = this.classes.get(className) ?? { id: className, styles: [], textStyles: [] }
    this.classes.set(className, styleClass)
    if (!styles) return
    for (const piece of styles.split(',')) {
      const style = piece.replace(';', '').trim()
      // In SVG, "fill" sets the color of a text.
      if (piece.includes('color'))
        styleClass.textStyles.push(style.replace('fill', 'bgFill').replace('color', 'fill'))
      styleClass.styles.push(style)
    }
  }

  /** Adds a class to the states. They keep those that they already have. */
  setCssClass(commaSeparatedIds: string, addedCssClass: string): void {
    for (const record of this.named(commaSeparatedIds)) record.classes.push(addedCssClass)
  }

  addLink(id: string, url: string, tooltip: string): void {
    this.links.set(id, { url, tooltip })
  }

  // ---- The diagram

  getDividerId(): string {
    this.dividerCount++
    return `divider-id-${this.dividerCount}`
  }

  /** The direction of the whole diagram: the last one that is declared at the top level. */
  get direction(): string {
    return docDirection(this.rootDoc)
  }

  /**
   * Returns the first direction at the top level, which `setDirection` changes. The property `direction` returns the
   * last one.
   */
  getDirection(): string {
    return this.rootDoc.find(isDirectionStatement)?.value ?? 'TB'
  }

  setDirection(value: string): void {
    const first = this.rootDoc.find(isDirectionStatement)
    if (first) first.value = value
    else this.rootDoc.unshift({ stmt: 'dir', value })
  }

  trimColon(labelWithLeadingColon: string): string {
    return labelWithLeadingColon.replace(/^:/, '').trim()
  }
}
