// Reads the statements of an event model. Each is known by its first word, wherever it stands.
import { cleanTexts } from '../../reading/ownTexts.ts'
import { accDescrText, accTitleText, titleText } from '../../reading/sharedTokens.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import {
  buildEventModel,
  dataBlockText,
  type EntityKind,
  type EventModelingModel,
  type EventStatements,
  type WrittenFrame,
} from './model.ts'
import { EVENT_TOKENS } from './tokens.ts'

const ENTITY_KINDS = new Map<string, EntityKind>([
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
const DATA_TYPES = new Set(['json', 'jsobj', 'figma', 'salt', 'uri', 'md', 'html', 'text'])

export function parseEventModeling(text: string, frontMatterTitle?: string): EventModelingModel {
  const written = new EventReader(text).read()
  const texts = cleanTexts(written.texts, frontMatterTitle)
  return buildEventModel({ ...written, texts }, text)
}

class EventReader {
  private readonly parser: TokenParser
  private readonly written: EventStatements = {
    texts: {},
    entities: [],
    frames: [],
    data: new Map(),
    notes: [],
    specifications: [],
  }

  constructor(text: string) {
    this.parser = new TokenParser(
      tokenize(text, EVENT_TOKENS, 'eventmodeling'),
      EVENT_TOKENS,
      'eventmodeling',
    )
  }

  read(): EventStatements {
    const { parser } = this
    this.expect('eventmodeling')
    while (parser.kind !== -1) this.readStatement()
    return this.written
  }

  /** The name of the current kind, "" at the end. */
  private get kind(): string {
    return EVENT_TOKENS[this.parser.kind]?.name ?? ''
  }

  private expect(name: string): string {
    const { parser } = this
    return this.kind === name ? parser.take() : parser.expect(parser.kindOf(name))
  }

  private accept(name: string): boolean {
    return this.kind === name && this.parser.take() !== ''
  }

  private readStatement(): void {
    const { parser, written } = this
    const start = parser.tokens.starts[parser.i]!
    const { kind } = this
    switch (kind) {
      case 'EM_ACC_DESCR':
        written.texts.accDescr = accDescrText(parser.take())
        return
      case 'EM_ACC_TITLE':
        written.texts.accTitle = accTitleText(parser.take())
        return
      case 'EM_TITLE':
        written.texts.title = titleText(parser.take())
        return
      case 'entity':
        parser.take()
        written.entities.push(this.readEntity())
        return
      case 'tf':
      case 'timeframe':
      case 'rf':
      case 'resetframe':
        parser.take()
        this.readFrame(kind.startsWith('r'), start)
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
    let name = this.expect('EM_ID')
    while (this.accept('.')) name += `.${this.expect('EM_ID')}`
    return name
  }

  private readKind(): EntityKind {
    const kind = ENTITY_KINDS.get(this.kind)
    if (!kind) this.parser.fail('an entity type')
    this.parser.take()
    return kind
  }

  private readDataType(): { dataType?: string } {
    if (!this.accept('`')) return {}
    if (!DATA_TYPES.has(this.kind)) this.parser.fail('a data type')
    const dataType = this.parser.take()
    this.expect('`')
    return { dataType }
  }

  private readFrame(reset: boolean, start: number): void {
    const id = this.expect('EM_FID')
    const kind = this.readKind()
    const entity = this.readEntity()
    const sources: string[] = []
    while (this.accept('->>')) sources.push(this.expect('EM_FID'))
    let dataName: string | undefined
    if (this.accept('[[')) {
      dataName = this.expect('EM_ID')
      this.expect(']]')
    }
    const type = this.readDataType()
    const hasData = type.dataType !== undefined || this.kind === 'EM_DATA_INLINE'
    const inlineData = hasData ? this.expect('EM_DATA_INLINE') : undefined
    const frame: WrittenFrame = { id, kind, entity, reset, sources, start }
    if (dataName) frame.dataName = dataName
    if (type.dataType) frame.dataType = type.dataType
    if (inlineData) frame.inlineData = inlineData
    this.written.frames.push(frame)
  }

  /** The first of a name counts. */
  private readData(): void {
    const name = this.expect('EM_ID')
    this.readDataType()
    const block = this.expect('EM_DATA_BLOCK')
    if (!this.written.data.has(name)) this.written.data.set(name, block)
  }

  private readNote(): void {
    const frame = this.expect('EM_FID')
    const type = this.readDataType()
    this.written.notes.push({ frame, text: dataBlockText(this.expect('EM_DATA_BLOCK')), ...type })
  }

  private readSpecification(): void {
    const frame = this.expect('EM_FID')
    this.expect('given')
    const given = this.readPairs()
    const when = this.accept('when') ? this.readPairs() : []
    this.expect('then')
    // biome-ignore lint/suspicious/noThenProperty: it is a list, which nobody takes for a promise
    this.written.specifications.push({ frame, given, when, then: this.readPairs() })
  }

  private readPairs(): string[] {
    const names: string[] = []
    do {
      this.readKind()
      names.push(this.expect('EM_ID'))
    } while (ENTITY_KINDS.has(this.kind))
    return names
  }
}
