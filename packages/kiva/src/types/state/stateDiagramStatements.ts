// The statements of a state diagram. Composite states contain statements of their own.

export type StateType = 'default' | 'fork' | 'join' | 'choice' | 'divider'

export interface StateNote {
  /** "left of" or "right of", in upper or lower case as in the text. */
  position: string
  text: string
}

export interface StateStatement {
  stmt: 'state'
  /** "[*]" for a start or end state, until `replaceStartAndEndMarkers` replaces it. */
  id: string
  /** Absent if the statement only adds a note to the state. */
  type?: StateType
  description?: string | string[]
  /** The statements in a composite state or region. */
  doc?: StateDocument
  note?: StateNote
  classes?: string[]
  /** True for a start state, false for an end state, otherwise absent. */
  start?: boolean
}

interface RelationStatement {
  stmt: 'relation'
  state1: StateStatement
  state2: StateStatement
  description?: string
}

export type StateDiagramStatement =
  | StateStatement
  | RelationStatement
  | { stmt: 'classDef'; id: string; classes: string }
  | { stmt: 'style' | 'applyClass'; id: string; styleClass: string }
  | { stmt: 'click'; id: StateStatement; url: string; tooltip: string }
  | { stmt: 'dir'; value: string }

/** Strings are statements that don't affect states, such as accessible titles. */
export type StateDocument = (StateDiagramStatement | string)[]

export function isDirectionStatement(entry: StateDocument[number]): entry is { stmt: 'dir'; value: string } {
  return typeof entry !== 'string' && entry.stmt === 'dir'
}

export function docDirection(document: StateDocument): string {
  return document.findLast(isDirectionStatement)?.value ?? 'TB'
}

/** Returns the statements of a document and of all composite states in it, in the order of the text. */
export function statementsOfAllLevels(document: StateDocument): StateDiagramStatement[] {
  const statements: StateDiagramStatement[] = []
  const pending = [...document].reverse()
  for (let entry = pending.pop(); entry !== undefined; entry = pending.pop()) {
    if (typeof entry === 'string') continue
    statements.push(entry)
    const nested = (entry.stmt === 'state' && entry.doc) || []
    for (let at = nested.length - 1; at >= 0; at--) pending.push(nested[at]!)
  }
  return statements
}

/**
 * Replaces each "[*]" with an id such as "root_start" or "A_end", where "A" is the composite state or region around it.
 * Also splits composite states into regions at their dividers. The top level keeps its statements: its regions are only
 * used for these ids.
 */
export function replaceStartAndEndMarkers(rootDoc: StateDocument, createRegionId: () => string): void {
  const stack: [scope: string, entry: StateDocument[number], isStart: boolean][] = []
  const pushStatements = (scope: string, document: StateDocument) => {
    for (let at = document.length - 1; at >= 0; at--) stack.push([scope, document[at]!, true])
  }
  pushStatements('root', splitAtDividers(rootDoc, createRegionId))
  for (let next = stack.pop(); next; next = stack.pop()) {
    const [scope, entry, isStart] = next
    if (typeof entry === 'string') continue
    if (entry.stmt === 'relation') stack.push([scope, entry.state2, false], [scope, entry.state1, true])
    if (entry.stmt !== 'state') continue
    if (entry.id === '[*]') {
      entry.id = `${scope}_${isStart ? 'start' : 'end'}`
      entry.start = isStart
    } else entry.id = entry.id.trim()
    if (!entry.doc) continue
    entry.doc = splitAtDividers(entry.doc, createRegionId)
    pushStatements(entry.id, entry.doc)
  }
}

/** Returns a region for each part between the dividers, or the document itself if it contains no divider. */
function splitAtDividers(document: StateDocument, createRegionId: () => string): StateDocument {
  const regions: StateStatement[] = []
  let regionContent: StateDocument = []
  for (const entry of document) {
    if (typeof entry !== 'string' && entry.stmt === 'state' && entry.type === 'divider' && !entry.doc) {
      regions.push({ ...entry, doc: regionContent })
      regionContent = []
    } else regionContent.push(entry)
  }
  if (regions.length === 0) return document
  if (regionContent.length > 0)
    regions.push({ stmt: 'state', id: createRegionId(), type: 'divider', doc: regionContent })
  return regions
}
