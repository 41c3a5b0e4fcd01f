// Parses sequence diagrams. Reads the complete text before it changes the model, so that syntax errors are reported
// first.
import type { DiagramConfig } from '../../../contract/options.ts'
import { isSpaceChar } from '../../../reading/characters.ts'
import { readConfigSection, readConfigValue } from '../../../reading/config.ts'
import { cleanDiagramTexts, type DiagramTexts, readDiagramText } from '../../../reading/diagramTexts.ts'
import { TokenCursor } from '../../../reading/tokenCursor.ts'
import { DOTS_ON_BOTH_LIFELINES_CODE, MessageType } from '../sequenceMessageTypes.ts'
import { SequenceModel } from '../sequenceModel.ts'
import { type MessageText, NotePlacement, type SequenceStatement } from '../sequenceModelTypes.ts'
import { lexSequence } from './lexSequenceDiagram.ts'
import { parseBoxData, parseMessage } from './parseSequenceLabels.ts'
import { ARROW_MESSAGE_TYPES, type SequenceDiagramToken } from './tokens.ts'

export function parseSequence(text: string, config: DiagramConfig, title?: string): SequenceModel {
  const wrap = readConfigValue(config, 'wrap')
  const sequenceWrap = readConfigValue(readConfigSection(config, 'sequence'), 'wrap') === true
  // A `wrap` that isn't a boolean is left out of the object. The one in the "sequence" section is
  // on only if it is exactly true; any other value, or none, becomes false.
  const model = new SequenceModel({ ...(typeof wrap === 'boolean' && { wrap }), sequenceWrap })
  const { statements, texts } = new SequenceParser(text).read()
  Object.assign(model, cleanDiagramTexts(texts, title))
  model.apply(statements)
  return model
}

interface Block {
  /**
   * `start` and `end` become the `signalType` of the "blockBorder" statements for the opening
   * keyword and for the "end" that closes the block.
   */
  start: number
  end: number
  /** The keyword that starts another section of the block, such as "else" in "alt", and its `MessageType`. */
  section?: readonly [keyword: SequenceDiagramToken, type: number]
}

const { altElse, parAnd, criticalOption } = MessageType

/**
 * Keyed by the opening keyword. "par_over" has its own start, but shares the end and the "and"
 * section of "par", so "par_over x; end" results in the types 32 and 21. "box" is missing because
 * it pushes statements of other types and allows less inside.
 */
const BLOCKS: ReadonlyMap<SequenceDiagramToken, Block> = new Map([
  ['loop', { start: MessageType.loopStart, end: MessageType.loopEnd }],
  ['rect', { start: MessageType.rectStart, end: MessageType.rectEnd }],
  ['opt', { start: MessageType.optStart, end: MessageType.optEnd }],
  ['break', { start: MessageType.breakStart, end: MessageType.breakEnd }],
  ['alt', { start: MessageType.altStart, end: MessageType.altEnd, section: ['else', altElse] }],
  ['par', { start: MessageType.parStart, end: MessageType.parEnd, section: ['and', parAnd] }],
  ['par_over', { start: MessageType.parOverStart, end: MessageType.parEnd, section: ['and', parAnd] }],
  [
    'critical',
    {
      start: MessageType.criticalStart,
      end: MessageType.criticalEnd,
      section: ['option', criticalOption],
    },
  ],
] satisfies [SequenceDiagramToken, Block][])

const DECLARATIONS = "'participant', 'participant_actor', 'destroy'"
/**
 * Only the wording of an error message. Which arrows are accepted depends on
 * `ARROW_MESSAGE_TYPES`, which also has the half arrows and the bidirectional ones.
 */
const EXPECTED_ARROWS =
  "'SOLID_OPEN_ARROW', 'DOTTED_OPEN_ARROW', 'SOLID_ARROW', 'DOTTED_ARROW', " +
  "'SOLID_CROSS', 'DOTTED_CROSS', 'SOLID_POINT', 'DOTTED_POINT'"

/**
 * Turns tokens into a flat list of statements in the order of the text. Nesting exists only in
 * `openBlocks`, so one loop in `read` handles blocks of any depth. The methods share the cursor,
 * and each one leaves it at the first token that it didn't use.
 */
class SequenceParser {
  /**
   * Kept beside the tokens because `endStatement` has to look at characters for which there is no
   * token.
   */
  private readonly text: string
  private readonly cursor: TokenCursor<SequenceDiagramToken>
  private readonly statements: SequenceStatement[] = []
  private readonly texts: DiagramTexts = {}
  /** The open blocks, innermost last. */
  private readonly openBlocks: (Block | 'box')[] = []

  constructor(text: string) {
    this.text = text
    this.cursor = new TokenCursor('sequence', text, lexSequence(text), {
      // Error messages call a stray character "INVALID": "A->>>: x" is reported as "Expecting
      // 'ACTOR', got 'INVALID'".
      nameOf: kind => (kind === 'STRAY' ? 'INVALID' : kind),
    })
  }

  read(): { statements: SequenceStatement[]; texts: DiagramTexts } {
    const { cursor, statements, texts } = this
    while (cursor.accept('NEWLINE'));
    cursor.expect('SD')
    // The end of the text doesn't stop the loop while a block is open. The next pass then finds
    // "$end" where "end" is required and fails, which is how a "loop" without "end" is reported.
    while (cursor.kind !== '$end' || this.openBlocks.length > 0) {
      // A box takes only declarations, line breaks and its "end", so nothing can be opened inside
      // it and it stays innermost until it is closed. A box inside a loop is possible, a loop
      // inside a box isn't.
      if (this.openBlocks.at(-1) === 'box') this.readInBox()
      else this.readStatement()
    }
    return { statements, texts }
  }

  private readInBox(): void {
    const { cursor } = this
    if (cursor.accept('NEWLINE')) return
    if (cursor.accept('end')) {
      this.openBlocks.pop()
      this.statements.push({ type: 'boxEnd' })
    } else if (!this.readDeclaration()) cursor.fail(`'end', 'NEWLINE', ${DECLARATIONS}`)
  }

  private readStatement(): void {
    const { cursor } = this
    // Still describes the current token in the branches below, because `readBlockBorder` and
    // `readDeclaration` take nothing when they return false.
    const { kind } = cursor
    if (cursor.accept('NEWLINE') || cursor.accept('STRAY')) return
    if (this.readBlockBorder() || this.readTitleOrAccessibilityText() || this.readDeclaration()) return
    // "link" is a keyword if a name follows, as in "link A: x@y". Otherwise it is the sender of a
    // message, as in "link->>B: x".
    if (kind === 'ACTOR' || (kind === 'link' && !isName(cursor.peekKind()))) this.readMessage()
    else if (kind === 'note') this.readNote()
    else if (kind === 'activate') this.readActivation(MessageType.activeStart)
    else if (kind === 'deactivate') this.readActivation(MessageType.activeEnd)
    else if (kind === 'autonumber') this.readNumbering()
    else if (kind === 'create') {
      cursor.take()
      if (!this.readDeclaration(true)) cursor.fail(DECLARATIONS)
    } else if (kind === 'links') this.readActorText('addLinks')
    else if (kind === 'link') this.readActorText('addALink')
    else if (kind === 'properties') this.readActorText('addProperties')
    else if (kind === 'details') this.readActorText('addDetails')
    else cursor.fail("'NEWLINE', 'ACTOR', 'participant', 'note', 'end'")
  }

  // ---- Blocks

  private readBlockBorder(): boolean {
    const { cursor, statements, openBlocks } = this
    const { kind } = cursor
    // The cast leaves out 'box', which can't be innermost here: `read` sends everything inside a
    // box to `readInBox`, including its "end".
    const innermost = openBlocks.at(-1) as Block | undefined
    const opened = BLOCKS.get(kind)
    if (opened) {
      cursor.take()
      openBlocks.push(opened)
      statements.push({
        type: 'blockBorder',
        signalType: opened.start,
        text: parseMessage(cursor.expect('restOfLine')),
      })
    } else if (kind === 'box') {
      cursor.take()
      openBlocks.push('box')
      statements.push({ type: 'boxStart', boxData: parseBoxData(cursor.expect('restOfLine')) })
    } else if (kind === 'end') {
      if (!innermost) return cursor.fail("'NEWLINE', 'EOF'")
      cursor.take()
      openBlocks.pop()
      // The word "end" doesn't say what it closes. The type comes from the block that was
      // innermost, for example `altEnd` after "alt".
      statements.push({ type: 'blockBorder', signalType: innermost.end })
    } else if (kind === 'else' || kind === 'and' || kind === 'option') {
      // Only the innermost block counts, so an "else" inside a loop fails even if an "alt"
      // surrounds the loop.
      if (innermost?.section?.[0] !== kind) return cursor.fail("'end'")
      cursor.take()
      const text = parseMessage(cursor.expect('restOfLine'))
      // The stack stays as it is, so an "alt" can have several "else" sections before its "end".
      statements.push({ type: 'blockBorder', signalType: innermost.section[1], text })
    } else if (kind === '$end') return cursor.fail("'end'")
    else return false
    return true
  }

  // ---- Participants

  private readDeclaration(isCreated = false): boolean {
    // Returns false without taking a token if no declaration begins here, so callers can try
    // something else or report their own list of expected tokens.
    const { cursor } = this
    const { kind } = cursor
    const type = isCreated ? 'createParticipant' : 'addParticipant'
    if (kind === 'destroy') {
      cursor.take()
      const actor = this.takeName()
      this.endStatement()
      // "create destroy A" creates A.
      this.statements.push(isCreated ? { type, actor } : { type: 'destroyParticipant', actor })
      return true
    }
    if (kind !== 'participant' && kind !== 'participant_actor') return false
    cursor.take()
    // Has to be determined before `takeName` moves the cursor. Only a name from an "ACTOR" token
    // can have a configuration; after the name "link", the "@{" is left unread.
    const isPlainName = cursor.kind === 'ACTOR'
    const actor = this.takeName()
    const statement: SequenceStatement = {
      type,
      actor,
      draw: kind === 'participant' ? 'participant' : 'actor',
    }
    // The pattern removes blank lines at the start together with their line breaks, but keeps the
    // spaces of the first line with content: "\n  type: queue\n" becomes "  type: queue".
    if (isPlainName && cursor.accept('CONFIG_START')) {
      // Don't trim the start, because YAML needs the indentation of the first line.
      statement.config = cursor
        .expect('CONFIG_CONTENT')
        .replace(/^\s*\n/, '')
        .trimEnd()
      cursor.expect('CONFIG_END')
    }
    // The label can carry a setting of its own: "actor D as wrap: Dora" gives the text "Dora" and
    // `wrap: true`.
    if (cursor.accept('AS')) {
      statement.description = parseMessage(cursor.expect('restOfLine'))
      this.endStatement()
    } else this.endStatement("'AS', 'NEWLINE'")
    this.statements.push(statement)
    return true
  }

  /** Accepts "link" as a name, although it is also a keyword. */
  private takeName(): string {
    return this.cursor.kind === 'link' ? this.cursor.take() : this.cursor.expect('ACTOR')
  }

  /** Reads the participant and the text of a "link", "links", "properties" or "details" statement. */
  private readActorText(type: 'addLinks' | 'addALink' | 'addProperties' | 'addDetails'): void {
    this.cursor.take()
    const actor = this.takeName()
    // The participant is requested first, so the text can belong to one that wasn't declared
    // before. If the text is missing, `takeText` throws before either statement is pushed.
    this.statements.push({ type: 'addParticipant', actor }, { type, actor, text: this.takeText() })
    this.endStatement()
  }

  // ---- Messages and notes

  private readMessage(): void {
    const { cursor, statements } = this
    const from = cursor.take()
    const isFromCentral = cursor.accept('()')
    const signalType = ARROW_MESSAGE_TYPES.get(cursor.kind) ?? cursor.fail(EXPECTED_ARROWS)
    cursor.take()
    const isToCentral = cursor.accept('()')
    // A "()" on either side rules out "+" and "-". The sign is then left for `takeName`, so
    // "A()->>+B: x" fails with "Expecting 'ACTOR', got '+'".
    const canActivate = !isFromCentral && !isToCentral
    const isActivating = canActivate && cursor.accept('+')
    const isDeactivating = canActivate && !isActivating && cursor.accept('-')
    const to = this.takeName()
    const msg = this.takeText()
    const { centralConnection, centralConnectionReverse } = MessageType
    // 0 stands for no dot. A dot at the receiver gives 59, one at the sender 60, and "A()->>()B"
    // gives 61.
    let central: number = isToCentral ? centralConnection : 0
    if (isFromCentral) central = isToCentral ? DOTS_ON_BOTH_LIFELINES_CODE : centralConnectionReverse

    // Pushed ahead of the message, sender first, which also sets the order of participants that
    // appear here for the first time.
    statements.push({ type: 'addParticipant', actor: from }, { type: 'addParticipant', actor: to })
    // `activate` is also true for a dot at the receiver, although no `activeStart` mark is pushed
    // in that case.
    statements.push({
      type: 'addMessage',
      from,
      to,
      signalType,
      msg,
      activate: isActivating || isToCentral,
      centralConnection: central,
    })
    // Marks follow their message in the list. "+" starts an activation of the receiver, but "-"
    // ends one of the sender: "B-->>-A: two" marks B.
    const markLifeline = (actor: string, type: number) =>
      statements.push({ type: 'markParticipant', actor, signalType: type })
    if (isActivating) markLifeline(to, MessageType.activeStart)
    if (isDeactivating) markLifeline(from, MessageType.activeEnd)
    if (isToCentral) markLifeline(to, centralConnection)
    if (isFromCentral) markLifeline(from, centralConnectionReverse)
    this.endStatement()
  }

  private readActivation(signalType: number): void {
    this.cursor.take()
    // Doesn't add the participant. Whether the activation is possible is decided when the
    // statements are applied, so "deactivate A" alone passes the parser and fails in the model.
    this.statements.push({ type: 'markParticipant', actor: this.takeName(), signalType })
    this.endStatement()
  }

  private readNote(): void {
    const { cursor, statements } = this
    cursor.take()
    const side = cursor.kind
    if (side !== 'over' && side !== 'left_of' && side !== 'right_of')
      cursor.fail("'over', 'left_of', 'right_of'")
    cursor.take()
    const first = this.takeName()
    // Only "over" can span two participants. After "left of A" a comma isn't accepted, and
    // `takeText` fails on it.
    const second = side === 'over' && cursor.accept(',') ? this.takeName() : undefined
    const text = this.takeText()
    statements.push({ type: 'addParticipant', actor: first })
    if (second !== undefined) statements.push({ type: 'addParticipant', actor: second })
    // A note over a single participant names it twice, so `actor` is a pair for each "over" note.
    const actor = side === 'over' ? ([first, second ?? first] as const) : first
    const sidePlacement = side === 'left_of' ? NotePlacement.leftOf : NotePlacement.rightOf
    const placement = side === 'over' ? NotePlacement.over : sidePlacement
    statements.push({ type: 'addNote', actor, placement, text })
    this.endStatement()
  }

  private takeText(): MessageText {
    // The token includes the colon: ": hi" becomes " hi", and `parseMessage` trims the rest.
    return parseMessage(this.cursor.expect('TXT').slice(1))
  }

  private readNumbering(): void {
    const { cursor } = this
    cursor.take()
    // "autonumber 10 0.5" sets both numbers, and "autonumber 3" uses the step 1. Without a number,
    // start and step stay unset, and only "off" makes `visible` false.
    if (cursor.kind === 'NUM') {
      const start = Number.parseFloat(cursor.take())
      const step = cursor.kind === 'NUM' ? Number.parseFloat(cursor.take()) : 1
      this.statements.push({ type: 'sequenceIndex', numbering: { start, step, visible: true } })
    } else this.statements.push({ type: 'sequenceIndex', numbering: { visible: !cursor.accept('off') } })
    this.endStatement("'NEWLINE', 'NUM', 'off'")
  }

  // ---- Title and accessibility texts

  private readTitleOrAccessibilityText(): boolean {
    const { cursor, texts } = this
    if (cursor.kind !== 'legacy_title') return readDiagramText(cursor, texts)
    // Cuts off "title:" and one more character, so "title:  x" gives " x". It replaces a title
    // read earlier, which makes the last one win.
    texts.title = cursor.take().slice(7)
    return true
  }

  /**
   * Expects a line break after a statement. The lexer skips a line break that follows spaces, so this method also looks
   * for it in the text.
   */
  private endStatement(expected = "'NEWLINE'"): void {
    if (this.cursor.accept('NEWLINE')) return
    let before = this.cursor.tokenStart - 1
    // Walks back from the current token over the spaces before it. In "autonumber 10 \nautonumber
    // 3" it starts at the second "autonumber" and finds the line break at once. The second
    // condition keeps the loop from walking past a line break.
    while (isSpaceChar(this.text.charCodeAt(before)) && this.text[before] !== '\n') before--
    if (this.text[before] !== '\n') this.cursor.fail(expected)
  }
}

/**
 * Has to accept the same tokens as `takeName`, or `readStatement` would choose the wrong reading
 * of "link".
 */
const isName = (kind: SequenceDiagramToken) => kind === 'ACTOR' || kind === 'link'
