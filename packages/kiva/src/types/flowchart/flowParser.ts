// Reads the tokens of a flow diagram, from left to right, into its model. What groups are called and how they open is
// each language's own.
import type { LabelType } from '../../reading/labelType.ts'
import type { TokenCursor } from '../../reading/tokenCursor.ts'
import type { FlowToken } from './flowLexer.ts'
import type { FlowModel, LabelText, LinkKind, LinkSpec, SubgraphItem } from './flowModel.ts'

const kinds = (...list: FlowToken[]): ReadonlySet<FlowToken> => new Set(list)

const CALLBACK = kinds(
  'NUM',
  'UNICODE_TEXT',
  'NODE_STRING',
  'DIR',
  'DOWN',
  'MINUS',
  'COMMA',
  'COLON',
  'AMP',
  'BRKT',
  'MULT',
)
const ID = kinds(
  'NUM',
  'NODE_STRING',
  'DOWN',
  'MINUS',
  'DEFAULT',
  'COMMA',
  'COLON',
  'AMP',
  'BRKT',
  'MULT',
  'UNICODE_TEXT',
)
const TITLE = kinds(
  ...([
    'NUM',
    'NODE_STRING',
    'SPACE',
    'MINUS',
    'AMP',
    'UNICODE_TEXT',
    'COLON',
    'MULT',
    'BRKT',
    'STYLE',
  ] as const),
  ...(['LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'GRAPH', 'DIR', 'DOWN', 'UP', 'START_LINK'] as const),
  ...(['subgraph', 'flow', 'connector', 'global', 'end'] as const),
)
const STYLE = kinds('NUM', 'NODE_STRING', 'COLON', 'SPACE', 'BRKT', 'STYLE')
const LABEL = kinds('TEXT', 'TAGSTART', 'TAGEND', 'UNICODE_TEXT')
const SHAPE_DATA = kinds('SHAPE_DATA')
const EDGE_TEXT = kinds('EDGE_TEXT', 'UNICODE_TEXT')
const STATEMENT_END = kinds('SEMI', 'NEWLINE', 'EOF', 'COMMENT')

const LABEL_TEXT_EXPECTED = "'UNICODE_TEXT', 'TEXT', 'TAGSTART'"

/** How a vertex is written: what opens its label, what closes it, and the shape that this means. */
const SHAPES: readonly (readonly [open: FlowToken, close: FlowToken, shape: string])[] = [
  ['SQS', 'SQE', 'square'],
  ['PS', 'PE', 'round'],
  ['DOUBLECIRCLESTART', 'DOUBLECIRCLEEND', 'doublecircle'],
  ['(-', '-)', 'ellipse'],
  ['STADIUMSTART', 'STADIUMEND', 'stadium'],
  ['SUBROUTINESTART', 'SUBROUTINEEND', 'subroutine'],
  ['CYLINDERSTART', 'CYLINDEREND', 'cylinder'],
  ['DIAMOND_START', 'DIAMOND_STOP', 'diamond'],
  ['TAGEND', 'SQE', 'odd'],
]
/** Opened twice, they are other shapes. */
const DOUBLED = new Map<FlowToken, string>([
  ['PS', 'circle'],
  ['DIAMOND_START', 'hexagon'],
])
/** Slanted shapes are told by both ends. The first closer is the one that errors name. */
const SLANTED = new Map<FlowToken, readonly (readonly [close: FlowToken, shape: string])[]>([
  [
    'TRAPSTART',
    [
      ['TRAPEND', 'trapezoid'],
      ['INVTRAPEND', 'lean_right'],
    ],
  ],
  [
    'INVTRAPSTART',
    [
      ['INVTRAPEND', 'inv_trapezoid'],
      ['TRAPEND', 'lean_left'],
    ],
  ],
])

/** A vertex as written, without its node data. */
export interface WrittenVertex {
  id: string
  label?: LabelText
  shape?: string
  /** Of `[|key:value|text]`. */
  props?: Record<string, string>
}

export interface ShapeData {
  text: string
  /** Its tokens, by their places in the list. */
  first: number
  last: number
}

/** How errors list what would have fitted. */
interface ExpectedTokens {
  header: string
  afterDirection: string
  statement: string
  statementEnd: string
}

export abstract class FlowParser<Model extends FlowModel> {
  protected readonly cursor: TokenCursor<FlowToken>
  protected readonly model: Model
  /** What the group holds that is being read; null outside of all groups. */
  protected items: SubgraphItem[] | null = null
  /** Node data of the last vertex that was read. */
  private pendingData: ShapeData | undefined

  protected abstract readonly expected: ExpectedTokens

  constructor(cursor: TokenCursor<FlowToken>, model: Model) {
    this.cursor = cursor
    this.model = model
  }

  // ---- What the languages do in their own way

  /** What only this language has. False where nothing of it begins. */
  protected abstract ownStatement(): boolean
  /** At an "end". False when it ends nothing. */
  protected abstract closeGroup(): boolean
  protected abstract hasOpenGroup(): boolean
  /** `first` is the token that the vertex begins with. */
  protected abstract addVertex(vertex: WrittenVertex, first: number): void
  protected abstract addShapeData(id: string, data: ShapeData): void
  protected abstract addLink(starts: string[], ends: string[], spec: LinkSpec, first: number): void
  protected abstract destructLink(written: string, opening?: string): LinkKind
  protected addAccessibleText(_text: string): void {}

  protected get kind(): FlowToken {
    return this.cursor.kind
  }

  protected is(kind: FlowToken): boolean {
    return this.kind === kind
  }

  protected skipAll(...skipped: FlowToken[]): void {
    while (skipped.includes(this.kind)) this.cursor.take()
  }

  protected joined(allowed: ReadonlySet<FlowToken>, expected?: string): string {
    if (expected && !allowed.has(this.kind)) this.cursor.fail(expected)
    let text = ''
    while (allowed.has(this.kind)) text += this.cursor.take()
    return text
  }

  protected id(): string {
    return this.joined(ID, "'NODE_STRING'")
  }

  protected blank(): void {
    this.cursor.expect('SPACE')
  }

  protected endStatement(expected = this.expected.statementEnd): void {
    if (!STATEMENT_END.has(this.kind)) this.cursor.fail(expected)
    this.cursor.take()
  }

  // ---- The document

  document(): void {
    this.skipAll('SPACE', 'NEWLINE', 'COMMENT')
    this.cursor.expect('GRAPH', this.expected.header)
    this.header()
    while (this.kind !== '$end' && this.statement());
    if (this.hasOpenGroup()) this.cursor.fail("'end'")
    if (this.kind !== '$end') this.cursor.fail(this.expected.statement)
  }

  protected header(): void {
    if (this.cursor.accept('NODIR')) {
      this.model.setDirection('TB')
      return
    }
    const direction = this.cursor.expect('DIR', "'DIR', 'NODIR'")
    if (this.kind === 'SPACE') {
      this.skipAll('SPACE')
      this.cursor.expect('NEWLINE', "'NEWLINE', 'SPACE'")
    } else {
      if (this.kind === 'EOF') this.cursor.fail(this.expected.afterDirection)
      this.endStatement(this.expected.afterDirection)
    }
    this.model.setDirection(direction)
  }

  /** False at an "end" that ends nothing. */
  protected statement(): boolean {
    const { cursor, model } = this
    switch (this.kind) {
      case 'end':
        return this.closeGroup()
      case 'SEMI':
      case 'NEWLINE':
      case 'SPACE':
      case 'EOF':
      case 'COMMENT':
        cursor.take()
        return true
      case 'acc_title': {
        cursor.take()
        const title = cursor.expect('acc_title_value').trim()
        model.setAccTitle(title)
        this.addAccessibleText(title)
        return true
      }
      case 'acc_descr':
      case 'acc_descr_multiline_value': {
        if (this.kind === 'acc_descr') cursor.take()
        const isBlock = this.kind === 'acc_descr_multiline_value'
        const text = (isBlock ? cursor.take() : cursor.expect('acc_descr_value')).trim()
        model.setAccDescription(text)
        this.addAccessibleText(text)
        return true
      }
      case 'direction_tb':
      case 'direction_bt':
      case 'direction_rl':
      case 'direction_lr':
      case 'direction_td':
        this.items?.push({ dir: this.kind.slice(-2).toUpperCase() })
        cursor.take()
        return true
      case 'CLICK':
        this.click()
        return true
      case 'CLASS':
        this.classes()
        return true
      case 'CLASSDEF':
        this.classDefinition()
        return true
      case 'LINKSTYLE':
        this.linkStyle()
        return true
      case 'STYLE':
        this.style()
        return true
    }
    if (this.ownStatement()) return true
    if (!ID.has(this.kind)) cursor.fail(this.expected.statement)
    const ids = this.vertices()
    this.items?.push(ids)
    return true
  }

  protected endsStatement(): boolean {
    return STATEMENT_END.has(this.kind)
  }

  /** The id of a group, or its title where it has no other. */
  protected groupName(): LabelText {
    const quoted = this.quotedType()
    if (!quoted && !TITLE.has(this.kind)) this.cursor.fail("'NODE_STRING', 'STR', 'MD_STR'")
    const type = quoted === 'markdown' ? 'markdown' : 'text'
    return { text: this.cursor.take() + this.joined(TITLE), type }
  }

  /** A title in square brackets. */
  protected groupTitle(): LabelText | undefined {
    return this.cursor.accept('SQS') ? this.closedLabel('SQE') : undefined
  }

  // ---- Vertices and links

  /** The ids of a statement, its last group first. */
  protected vertices(): string[] {
    const { cursor } = this
    const first = cursor.index
    let group = this.group()
    this.applyPendingData(group)
    const groups = [group]
    while (this.kind === 'LINK' || this.kind === 'START_LINK' || this.kind === 'LINK_ID') {
      const id = this.kind === 'LINK_ID' ? cursor.take() : undefined
      const spec = this.link()
      const next = this.group()
      this.applyPendingData(next)
      this.addLink(group, next, { ...spec, ...(id !== undefined && { id }) }, first)
      groups.push(next)
      group = next
    }
    this.endStatement()
    return groups.reverse().flat()
  }

  protected applyPendingData(group: readonly string[]): void {
    if (this.pendingData) this.addShapeData(group.at(-1)!, this.pendingData)
    this.pendingData = undefined
  }

  protected link(): LinkSpec {
    const { cursor } = this
    if (this.kind === 'LINK') {
      const spec = this.destructLink(cursor.take())
      if (!cursor.accept('PIPE')) return spec
      const text = this.label()
      cursor.expect('PIPE', `'PIPE', ${LABEL_TEXT_EXPECTED}`)
      cursor.accept('SPACE')
      return { ...spec, text }
    }
    const opening = cursor.expect('START_LINK', "'LINK', 'START_LINK'")
    const quoted = this.quotedType()
    if (!quoted && !EDGE_TEXT.has(this.kind)) cursor.fail("'EDGE_TEXT', 'STR', 'MD_STR'")
    const text = { text: cursor.take() + this.joined(EDGE_TEXT), type: quoted ?? 'text' }
    return { ...this.destructLink(cursor.expect('LINK', "'LINK', 'EDGE_TEXT'"), opening), text }
  }

  /** Vertices joined by "&". */
  protected group(): string[] {
    const { cursor } = this
    const group = [this.vertex()]
    for (;;) {
      const data = this.shapeData()
      if (this.kind !== 'SPACE') {
        this.pendingData = data
        return group
      }
      this.skipAll('SPACE')
      if (!this.is('AMP')) {
        if (data) cursor.fail("'AMP'")
        return group
      }
      cursor.take()
      this.blank()
      this.skipAll('SPACE')
      const next = this.vertex()
      if (data) this.addShapeData(group.at(-1)!, data)
      group.push(next)
    }
  }

  protected shapeData(): ShapeData | undefined {
    if (this.kind !== 'SHAPE_DATA') return undefined
    const first = this.cursor.index
    return { text: this.joined(SHAPE_DATA), first, last: this.cursor.index - 1 }
  }

  protected vertex(): string {
    const first = this.cursor.index
    const id = this.id()
    this.addVertex({ id, ...this.shape() }, first)
    if (this.cursor.accept('STYLE_SEPARATOR')) this.model.setClass(id, this.id())
    return id
  }

  protected shape(): Omit<WrittenVertex, 'id'> {
    const { cursor } = this
    const opener = this.kind
    if (cursor.accept('VERTEX_WITH_PROPS_START')) {
      const key = cursor.expect('NODE_STRING')
      cursor.expect('COLON')
      const props = Object.fromEntries([[key, cursor.expect('NODE_STRING')]])
      cursor.expect('PIPE')
      return { label: this.closedLabel('SQE'), shape: 'rect', props }
    }
    const slanted = SLANTED.get(opener)
    if (slanted) {
      cursor.take()
      const label = this.label()
      const end = slanted.find(([close]) => close === this.kind)
      if (!end) return cursor.fail(`'${slanted[0]![0]}', ${LABEL_TEXT_EXPECTED}`)
      cursor.take()
      return { label, shape: end[1] }
    }
    const plain = SHAPES.find(([open]) => open === opener)
    if (!plain) return {}
    const [open, close, shape] = plain
    cursor.take()
    const doubled = this.kind === open ? DOUBLED.get(open) : undefined
    if (!doubled) return { label: this.closedLabel(close), shape }
    cursor.take()
    const label = this.closedLabel(close)
    cursor.expect(close)
    return { label, shape: doubled }
  }

  protected closedLabel(close: FlowToken): LabelText {
    const label = this.label()
    this.cursor.expect(close, `'${close}', ${LABEL_TEXT_EXPECTED}`)
    return label
  }

  protected quotedType(): LabelType | undefined {
    if (this.kind === 'STR') return 'string'
    return this.kind === 'MD_STR' ? 'markdown' : undefined
  }

  protected label(): LabelText {
    const quoted = this.quotedType()
    if (!quoted && !LABEL.has(this.kind))
      this.cursor.fail(`${LABEL_TEXT_EXPECTED}, 'TAGEND', 'STR', 'MD_STR'`)
    return { text: this.cursor.take() + this.joined(LABEL), type: quoted ?? 'text' }
  }

  // ---- Styles and classes

  protected style(): void {
    this.cursor.take()
    this.blank()
    const id = this.id()
    this.blank()
    this.model.addStyles(id, this.styles())
    this.endStatement()
  }

  protected classDefinition(): void {
    this.cursor.take()
    this.blank()
    const names = this.id()
    this.blank()
    this.model.addClass(names, this.styles())
    this.endStatement()
  }

  protected classes(): void {
    this.cursor.take()
    this.blank()
    const ids = this.id()
    this.blank()
    this.model.setClass(ids, this.id())
    this.endStatement()
  }

  protected styles(): string[] {
    const list: string[] = []
    do list.push(this.joined(STYLE, "'NODE_STRING', 'NUM', 'COLON', 'BRKT'"))
    while (this.cursor.accept('COMMA'))
    return list
  }

  protected linkStyle(): void {
    const { cursor, model } = this
    cursor.take()
    this.blank()
    const indices: string[] = []
    if (cursor.accept('DEFAULT')) indices.push('default')
    else {
      indices.push(cursor.expect('NUM', "'NUM', 'DEFAULT'"))
      while (cursor.accept('COMMA')) indices.push(cursor.expect('NUM'))
    }
    this.blank()
    if (cursor.accept('INTERPOLATE')) {
      this.blank()
      const curve = this.joined(CALLBACK, "'NODE_STRING'")
      const styles = cursor.accept('SPACE') ? this.styles() : undefined
      model.updateLinkInterpolate(indices, curve)
      if (styles) model.updateLink(indices, styles)
    } else model.updateLink(indices, this.styles())
    this.endStatement()
  }

  // ---- Clicks

  protected click(): void {
    const { cursor, model } = this
    const ids = cursor.take()
    if (cursor.accept('HREF') || this.kind === 'STR') this.clickLink(ids, cursor.expect('STR'))
    else {
      if (cursor.accept('CALLBACKNAME')) cursor.accept('CALLBACKARGS')
      else this.joined(CALLBACK, "'NODE_STRING'")
      const tooltip = cursor.accept('SPACE') ? cursor.expect('STR') : undefined
      model.setClickEvent(ids)
      if (tooltip !== undefined) model.setTooltip(ids, tooltip)
    }
    this.endStatement()
  }

  protected clickLink(ids: string, url: string): void {
    const { cursor, model } = this
    if (!cursor.accept('SPACE')) {
      model.setLink(ids, url)
      return
    }
    if (this.kind === 'LINK_TARGET') {
      model.setLink(ids, url, cursor.take())
      return
    }
    const tooltip = cursor.expect('STR', "'STR', 'LINK_TARGET'")
    model.setLink(ids, url, cursor.accept('SPACE') ? cursor.expect('LINK_TARGET') : undefined)
    model.setTooltip(ids, tooltip)
  }
}
