// Parses the text of a state diagram into its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexStateDiagram, type StateDiagramToken } from './lexStateDiagram.ts'
import { StateDiagramModel } from './stateDiagramModel.ts'
import type { StateDocument, StateStatement } from './stateDiagramStatements.ts'

/**
 * This text only goes into the error message. `statementParsers` decides what is accepted, so a
 * new kind of statement needs a change in both places. "STRUCT_STOP" and "$end" are left out
 * because `parseStatement` puts the one that fits the nesting in front.
 */
const EXPECTED_STATEMENT =
  "'NL', 'ID', 'HIDE_EMPTY', 'scale', 'COMPOSIT_STATE', 'STATE_DESCR', 'FORK', 'JOIN', 'CHOICE', 'CONCURRENT', 'note', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'CLICK', 'classDef', 'style', 'class', 'direction_tb', 'direction_bt', 'direction_rl', 'direction_lr', 'EDGE_STATE'"

export function parseStateDiagram(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): StateDiagramModel {
  const model = new StateDiagramModel()
  // An empty title counts as none and leaves the model's own value as it is.
  if (title) model.title = title
  new StateParser(text, model).parseDocument()
  return model
}

/**
 * Reads one statement at a time, choosing the parser by the kind of the current token. Statements
 * are collected in the innermost open list, while accessibility texts also go straight to the
 * model. The model gets the finished tree once, at the end.
 */
class StateParser {
  private readonly cursor: TokenCursor<StateDiagramToken>
  private readonly model: StateDiagramModel
  /** A stack of statement lists: first that of the diagram, then those of all open composite states. */
  private readonly openDocuments: StateDocument[] = [[]]

  constructor(source: string, model: StateDiagramModel) {
    this.cursor = new TokenCursor('state', source, lexStateDiagram(source), {
      nameOf: kind => (kind === 'STRAY' ? 'INVALID' : kind),
    })
    this.model = model
  }

  parseDocument(): void {
    const { cursor, openDocuments } = this
    while (cursor.accept('NL'));
    cursor.expect('SD', "'NL', 'SD'")
    // At the end of the text with a composite state still open, the loop runs once more. "$end"
    // has no statement parser, so `parseStatement` then reports the missing closing brace.
    while (cursor.kind !== '$end' || openDocuments.length > 1) this.parseStatement()
    this.model.setRootDoc(openDocuments[0]!)
  }

  private parseStatement(): void {
    const parseNext = this.statementParsers[this.cursor.kind as keyof typeof this.statementParsers]
    // A closing brace outside of a composite state must fail here. Its parser would pop the list
    // of the diagram itself, and nothing could be added after that.
    if (!parseNext || (this.cursor.kind === 'STRUCT_STOP' && this.openDocuments.length === 1))
      this.cursor.fail(`${this.openDocuments.length > 1 ? "'STRUCT_STOP'" : "'$end'"}, ${EXPECTED_STATEMENT}`)
    parseNext()
  }

  private addToDocument(entry: StateDocument[number]): void {
    if (entry !== 'nl') this.openDocuments.at(-1)!.push(entry)
  }

  /** Adds a composite state. All statements up to its closing brace become part of it. */
  private openComposite(id: string, description: string): void {
    // Takes the opening brace, so the cursor must be on it when this is called.
    this.cursor.take()
    const doc: StateDocument = []
    // The parent's entry and the stack share the same `doc` array, so statements parsed later show
    // up in the entry. The entry must be added before the push, or the state would end up in its
    // own list.
    this.addToDocument({ stmt: 'state', id, type: 'default', description, doc })
    this.openDocuments.push(doc)
  }

  /** Takes a keyword and the value after it, and returns the value. */
  private takeKeywordValue(kind: StateDiagramToken): string {
    this.cursor.take()
    return this.cursor.expect(kind).trim()
  }

  /**
   * The keys must match the token kinds of the lexer. The functions read `cursor` and `model` only
   * when called, because this field is set up before the constructor assigns those two.
   */
  private readonly statementParsers = {
    NL: () => void this.cursor.take(),
    ID: () => this.parseStateOrRelation(),
    EDGE_STATE: () => this.parseStateOrRelation(),
    STATE_DESCR: () => this.parseDescribedState(),
    COMPOSIT_STATE: () => {
      const name = this.cursor.take()
      if (this.cursor.kind === 'STRUCT_START') this.openComposite(name, '')
      // "state A" without a block doesn't declare a state. Like all statements without effect, it is stored as a
      // string.
      else this.addToDocument(name)
    },
    // Nothing has to be stored here, as the parent has held the composite state since its opening
    // brace.
    STRUCT_STOP: () => {
      this.cursor.take()
      this.openDocuments.pop()
    },
    FORK: () => this.parsePseudoState('fork'),
    JOIN: () => this.parsePseudoState('join'),
    CHOICE: () => this.parsePseudoState('choice'),
    // A divider is an entry like any other and opens no list. The statements after it follow in
    // the same list.
    CONCURRENT: () => {
      this.cursor.take()
      this.addToDocument({ stmt: 'state', id: this.model.getDividerId(), type: 'divider' })
    },
    note: () => this.parseNote(),
    // Properties are evaluated in the order written, and each one takes tokens. `id` must
    // therefore stay before `classes`; the same goes for `style` and `class` below.
    classDef: () =>
      this.addToDocument({
        stmt: 'classDef',
        id: this.takeKeywordValue('CLASSDEF_ID'),
        classes: this.cursor.expect('CLASSDEF_STYLEOPTS').trim(),
      }),
    style: () =>
      this.addToDocument({
        stmt: 'style',
        id: this.takeKeywordValue('STYLE_IDS'),
        styleClass: this.cursor.expect('STYLEDEF_STYLEOPTS').trim(),
      }),
    // Only the text before the first semicolon names the class: "hot;" gives "hot".
    class: () =>
      this.addToDocument({
        stmt: 'applyClass',
        id: this.takeKeywordValue('CLASSENTITY_IDS'),
        styleClass: this.cursor.expect('STYLECLASS').split(';', 1)[0]!.trim(),
      }),
    CLICK: () => this.parseClick(),
    acc_title: () => {
      const text = this.takeKeywordValue('acc_title_value')
      this.model.setAccTitle(text)
      this.addToDocument(text)
    },
    acc_descr: () => this.addAccDescription(this.takeKeywordValue('acc_descr_value')),
    acc_descr_multiline_value: () => {
      // Ignore an empty text. The lexer adds one at the end of the diagram if the closing brace is missing.
      const text = this.cursor.take().trim()
      if (text) this.addAccDescription(text)
    },
    // The width must be there, but its value is dropped. Only the keyword is stored.
    scale: () => {
      this.addToDocument(this.cursor.take())
      this.cursor.expect('WIDTH')
    },
    HIDE_EMPTY: () => this.addToDocument(this.cursor.take()),
    direction_tb: () => this.parseDirection(),
    direction_bt: () => this.parseDirection(),
    direction_rl: () => this.parseDirection(),
    direction_lr: () => this.parseDirection(),
  }

  private addAccDescription(text: string): void {
    this.model.setAccDescription(text)
    this.addToDocument(text)
  }

  private parseDirection(): void {
    // The direction is the end of the token kind: "direction_tb" gives "TB". It has to be read
    // before `take` moves the cursor on.
    const value = this.cursor.kind.slice(-2).toUpperCase()
    this.cursor.take()
    this.addToDocument({ stmt: 'dir', value })
  }

  // ---- States and transitions

  private parseStateRef(): StateStatement {
    const { cursor } = this
    if (cursor.kind !== 'ID' && cursor.kind !== 'EDGE_STATE') cursor.fail("'ID', 'EDGE_STATE'")
    const id = cursor.take().trim()
    return {
      stmt: 'state',
      id,
      type: 'default',
      description: '',
      ...(cursor.accept('STYLE_SEPARATOR') && { classes: [cursor.expect('ID').trim()] }),
    }
  }

  /**
   * Text after a transition belongs to the transition, not to its second state. For a single
   * state, it replaces the empty description from `parseStateRef`.
   */
  private parseStateOrRelation(): void {
    const { cursor, model } = this
    const first = this.parseStateRef()
    const second = cursor.accept('-->') ? this.parseStateRef() : undefined
    const description = cursor.kind === 'DESCR' ? { description: model.trimColon(cursor.take()) } : {}
    this.addToDocument(
      second
        ? { stmt: 'relation', state1: first, state2: second, ...description }
        : { ...first, ...description },
    )
  }

  /** Parses `state "A description" as A`. */
  private parseDescribedState(): void {
    const { cursor } = this
    const quotedText = cursor.take()
    cursor.expect('AS')
    const name = cursor.expect('ID')
    if (cursor.kind === 'STRUCT_START') {
      this.openComposite(name, quotedText)
      return
    }
    // The name may carry a second description: "A:more" gives the id "A" and the descriptions
    // [quoted text, "more"]. Anything after a second colon is dropped.
    const [id = '', secondDescription] = name.split(':', 2)
    const description = quotedText.trim()
    this.addToDocument({
      stmt: 'state',
      id,
      type: 'default',
      description: secondDescription === undefined ? description : [description, secondDescription],
    })
  }

  /** Parses `state A <<choice>>` and `state "A description" as A <<choice>>`. */
  private parsePseudoState(type: 'fork' | 'join' | 'choice'): void {
    const name = this.cursor.take()
    // `"Pick one" as A` gives the description "Pick one" and the id "A". If the pattern doesn't
    // match, the complete name is the id. An empty description is left out of the statement.
    const [, description = '', id = name] = /^"([^"]*)"\s+as\s+(\S+)$/i.exec(name) ?? []
    this.addToDocument({ stmt: 'state', id, type, ...(description && { description: description.trim() }) })
  }

  private parseNote(): void {
    const { cursor } = this
    const keyword = cursor.take()
    if (cursor.kind === 'left_of' || cursor.kind === 'right_of') {
      const position = cursor.take()
      const id = cursor.expect('ID').trim()
      // The note is stored as a state statement that has neither a type nor a description, just
      // the id and the note.
      this.addToDocument({ stmt: 'state', id, note: { position, text: cursor.expect('NOTE_TEXT').trim() } })
      return
    }
    // A note that doesn't belong to a state isn't drawn.
    cursor.expect('NOTE_TEXT', "'NOTE_TEXT', 'left_of', 'right_of'")
    cursor.expect('AS')
    cursor.expect('ID')
    this.addToDocument(keyword)
  }

  /**
   * There are two forms: a link with a tooltip, which is then required, or "href" with a link
   * alone, which gets an empty tooltip. `id` holds the complete state statement from
   * `parseStateRef`, not just a string.
   */
  private parseClick(): void {
    const { cursor } = this
    cursor.take()
    const id = this.parseStateRef()
    const isHref = cursor.accept('HREF')
    const url = cursor.expect('STRING', isHref ? undefined : "'STRING', 'HREF'")
    const tooltip = isHref ? '' : cursor.expect('STRING')
    // The lexer skips a line break after spaces, so there may be no "NL" token.
    if (!cursor.isAfterLineBreak) cursor.expect('NL')
    this.addToDocument({ stmt: 'click', id, url, tooltip })
  }
}
