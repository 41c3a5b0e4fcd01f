// Parses event models. The first word of a statement determines its type. Statements don't have to start on a new line.
import { cleanDiagramTexts } from '../../reading/diagramTexts.ts'
import { accDescrText, accTitleText, titleText } from '../../reading/sharedTokenDefinitions.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import {
  buildEventModel,
  dataBlockText,
  type EventModelEntityKind,
  type EventModelingModel,
  type EventModelStatements,
  type ParsedEventModelFrame,
} from './eventModel.ts'
import { EVENT_MODELING_TOKENS } from './tokens.ts'

/**
 * Short and long keywords lead to the same kind, so `pcr` and `processor` both give `processor`.
 * The keys must equal token names, because `readEntityKind` looks up the name of the current token
 * here. `readEntityNames` also uses the keys to see whether its list goes on.
 */
const ENTITY_KINDS = new Map<string, EventModelEntityKind>([
  ['ui', 'ui'],
  ['pcr', 'processor'],
  ['processor', 'processor'],
  ['cmd', 'command'],
  ['command', 'command'],
  ['rmo', 'readmodel'],
  ['readmodel', 'readmodel'],
  ['evt', 'event'],
  ['event', 'event'],
])
/**
 * These are token names too, so a new data type also needs a keyword token before `readDataType`
 * can accept it.
 */
const DATA_TYPES = new Set(['json', 'jsobj', 'figma', 'salt', 'uri', 'md', 'html', 'text'])

/**
 * The reader collects titles and descriptions as written. The cleaned texts replace them through
 * the spread, so `texts` must stay after `...statements`.
 */
export function parseEventModeling(text: string, frontMatterTitle?: string): EventModelingModel {
  const statements = new EventModelReader(text).read()
  const texts = cleanDiagramTexts(statements.texts, frontMatterTitle)
  return buildEventModel({ ...statements, texts }, text)
}

/**
 * Reads one text, once: the parser only moves forward, and every statement adds to the same
 * `statements` object that `read` returns.
 */
class EventModelReader {
  private readonly parser: TokenParser
  private readonly statements: EventModelStatements = {
    texts: {},
    entities: [],
    frames: [],
    data: new Map(),
    notes: [],
    specifications: [],
  }

  constructor(text: string) {
    this.parser = new TokenParser(
      tokenize(text, EVENT_MODELING_TOKENS, 'eventmodeling'),
      EVENT_MODELING_TOKENS,
      'eventmodeling',
    )
  }

  read(): EventModelStatements {
    const { parser } = this
    this.expect('eventmodeling')
    // A kind of -1 marks the end of the tokens. Each call takes at least one token or fails, so
    // the loop can't stall.
    while (parser.kind !== -1) this.readStatement()
    return this.statements
  }

  /** Name of the current token. Empty at the end of the text. */
  private get tokenName(): string {
    // At the end, the index is -1 and the lookup gives undefined. The empty string that results
    // equals no token name, so comparisons elsewhere need no check for the end.
    return EVENT_MODELING_TOKENS[this.parser.kind]?.name ?? ''
  }

  private expect(name: string): string {
    const { parser } = this
    // A matching token is taken directly. Only a mismatch is passed to the parser, with the name
    // turned into its number.
    return this.tokenName === name ? parser.take() : parser.expect(parser.kindOf(name))
  }

  private accept(name: string): boolean {
    // The token is taken only if the name matches, so a failed test leaves the position unchanged.
    // Comparing the taken text with an empty string just turns it into a boolean.
    return this.tokenName === name && this.parser.take() !== ''
  }

  private readStatement(): void {
    const { parser, statements } = this
    // Must be read before the keyword is taken, so that a frame's `start` belongs to its `tf` or
    // `rf` and not to its number.
    const start = parser.tokens.starts[parser.i]!
    // The getter follows the parser, so after `take()` it would name the next token. This copy
    // keeps the keyword for the check in the frame case.
    const { tokenName } = this
    switch (tokenName) {
      case 'EM_ACC_DESCR':
        // A repeated title or description overwrites the earlier one, so the last one counts.
        statements.texts.accDescr = accDescrText(parser.take())
        return
      case 'EM_ACC_TITLE':
        statements.texts.accTitle = accTitleText(parser.take())
        return
      case 'EM_TITLE':
        statements.texts.title = titleText(parser.take())
        return
      case 'entity':
        parser.take()
        statements.entities.push(this.readEntity())
        return
      case 'tf':
      case 'timeframe':
      case 'rf':
      case 'resetframe':
        parser.take()
        // Of the four keywords in this case, only `rf` and `resetframe` start with an r.
        this.readFrame(tokenName.startsWith('r'), start)
        return
      case 'data':
        parser.take()
        this.readData()
        return
      case 'note':
        parser.take()
        this.readNote()
        return
      case 'gwt':
        parser.take()
        this.readSpecification()
        return
      default:
        parser.fail('a frame, an entity, a data block, a note, or a specification')
    }
  }

  private readEntity(): string {
    // Joins the parts of a qualified name: `Cart.Item` arrives as three tokens and is returned as
    // one string. A dot must be followed by another name.
    let name = this.expect('EM_ID')
    while (this.accept('.')) name += `.${this.expect('EM_ID')}`
    return name
  }

  private readEntityKind(): EventModelEntityKind {
    // The end of the text fails here as well, because the empty name has no entry.
    const kind = ENTITY_KINDS.get(this.tokenName)
    if (!kind) this.parser.fail('an entity type')
    this.parser.take()
    return kind
  }

  /**
   * Reads an optional type between backticks. The result is an object so that it can be spread:
   * without a type it is empty and adds no `dataType` key.
   */
  private readDataType(): { dataType?: string } {
    if (!this.accept('`')) return {}
    if (!DATA_TYPES.has(this.tokenName)) this.parser.fail('a data type')
    const dataType = this.parser.take()
    this.expect('`')
    return { dataType }
  }

  /**
   * The parts have a fixed order: number, kind, entity, sources, name of a data block, data type,
   * inline data. Everything after the entity is optional.
   */
  private readFrame(reset: boolean, start: number): void {
    const id = this.expect('EM_FID')
    const kind = this.readEntityKind()
    const entity = this.readEntity()
    const sources: string[] = []
    // Each arrow brings one number, so `->> 01 ->> 02` gives the sources 01 and 02. Whether such
    // frames exist isn't checked here.
    while (this.accept('->>')) sources.push(this.expect('EM_FID'))
    let dataName: string | undefined
    if (this.accept('[[')) {
      dataName = this.expect('EM_ID')
      this.expect(']]')
    }
    const type = this.readDataType()
    // Inline data may stand without a type, but a type must be followed by inline data. Otherwise
    // `expect` fails on the next line.
    const hasData = type.dataType !== undefined || this.tokenName === 'EM_DATA_INLINE'
    const inlineData = hasData ? this.expect('EM_DATA_INLINE') : undefined
    const frame: ParsedEventModelFrame = { id, kind, entity, reset, sources, start }
    if (dataName) frame.dataName = dataName
    if (type.dataType) frame.dataType = type.dataType
    if (inlineData) frame.inlineData = inlineData
    this.statements.frames.push(frame)
  }

  /** If several data blocks have the same name, only the first is used. */
  private readData(): void {
    const name = this.expect('EM_ID')
    // Only checks the type and moves past it, since the block is stored without it.
    this.readDataType()
    const block = this.expect('EM_DATA_BLOCK')
    if (!this.statements.data.has(name)) this.statements.data.set(name, block)
  }

  private readNote(): void {
    const frame = this.expect('EM_FID')
    const type = this.readDataType()
    // The block is converted to its text here, whereas `readData` stores the block as it was read.
    // The data type is read first because it precedes the block.
    this.statements.notes.push({ frame, text: dataBlockText(this.expect('EM_DATA_BLOCK')), ...type })
  }

  private readSpecification(): void {
    const frame = this.expect('EM_FID')
    this.expect('given')
    const given = this.readEntityNames()
    // `when` may be missing, which gives an empty list. `given` and `then` are required, with at
    // least one entity each.
    const when = this.accept('when') ? this.readEntityNames() : []
    this.expect('then')
    // biome-ignore lint/suspicious/noThenProperty: `then` is a list here, so this object can't be mistaken for a promise
    this.statements.specifications.push({ frame, given, when, then: this.readEntityNames() })
  }

  /**
   * Reads pairs of kind and name, and keeps only the names: `evt Added cmd Pay` gives Added and
   * Pay. No statement starts with a kind, so the list ends by itself at `when`, `then`, or the
   * next statement.
   */
  private readEntityNames(): string[] {
    const names: string[] = []
    do {
      this.readEntityKind()
      names.push(this.expect('EM_ID'))
    } while (ENTITY_KINDS.has(this.tokenName))
    return names
  }
}
