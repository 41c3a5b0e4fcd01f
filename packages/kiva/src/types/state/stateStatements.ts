// The statements of a state diagram. Composite states hold statements of their own.

export type StateType = 'default' | 'fork' | 'join' | 'choice' | 'divider'

export interface StateNote {
  /** "left of" or "right of", as written. */
  position: string
  text: string
}

export interface StateStatement {
  stmt: 'state'
  /** "[*]" for a start or an end, until its scope gives it a name. */
  id: string
  /** Absent where a note names the state. */
  type?: StateType
  description?: string | string[]
  /** What stands in a composite state, or in one of its regions. */
  doc?: StateDocument
  note?: StateNote
  classes?: string[]
  /** Of a start (true) or an end (false). */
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

/** Texts are statements that say nothing about states. */
export type StateDocument = (StateDiagramStatement | string)[]

export function isDirectionStatement(entry: StateDocument[number]): entry is { stmt: 'dir'; value: string } {
  return typeof entry !== 'string' && entry.stmt === 'dir'
}

export function docDirection(document: StateDocument): string {
  return document.findLast(isDirectionStatement)?.value ?? 'TB'
}

/**
 * Gives starts and ends the names of the scopes that they stand in, and parts what a composite state holds at its
 * dividers. The diagram's own statements stay as they are, but their starts and ends belong to the parts, too.
 */
export function resolveStartAndEndStates(rootDoc: StateDocument, createDividerId: () => string): void {
  const stack: [scope: string, entry: StateDocument[number], isStart: boolean][] = []
  const pushStatements = (scope: string, document: StateDocument) => {
    for (let at = document.length - 1; at >= 0; at--) stack.push([scope, document[at]!, true])
  }
  pushStatements('root', splitAtDividers(rootDoc, createDividerId))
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
    entry.doc = splitAtDividers(entry.doc, createDividerId)
    pushStatements(entry.id, entry.doc)
  }
}

/** A region for each part, or the document itself when no divider stands in it. */
function splitAtDividers(document: StateDocument, newDividerId: () => string): StateDocument {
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
    regions.push({ stmt: 'state', id: newDividerId(), type: 'divider', doc: regionContent })
  return regions
}
