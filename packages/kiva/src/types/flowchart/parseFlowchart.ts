// Reads the tokens of a flowchart, from left to right, into its model.
import type { ParseLimits } from '../../contract/definition.ts'
import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { type EditCollector, mapOffsetThroughEdits, replaceRecorded } from '../../reading/edits.ts'
import type { LabelType } from '../../reading/labelType.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type FlowToken, lexFlowchart } from './lexFlowchart.ts'
import { destructLink } from './links.ts'
import { FlowchartModel, type LabelText, type LinkSpec, type SubgraphItem } from './model.ts'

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
  ...(['LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'GRAPH', 'DIR', 'subgraph', 'end', 'DOWN', 'UP'] as const),
  'START_LINK',
)
const STYLE = kinds('NUM', 'NODE_STRING', 'COLON', 'SPACE', 'BRKT', 'STYLE')
const LABEL = kinds('TEXT', 'TAGSTART', 'TAGEND', 'UNICODE_TEXT')
const STATEMENT_END = kinds('SEMI', 'NEWLINE', 'EOF')

const STATEMENT_START_EXPECTED =
  "'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'subgraph', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'"
const LABEL_TEXT_EXPECTED = "'UNICODE_TEXT', 'TEXT', 'TAGSTART'"
const STATEMENT_END_EXPECTED = "'SEMI', 'NEWLINE', 'EOF'"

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

export function parseFlowchart(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
  { maxEdges }: ParseLimits,
): FlowchartModel {
  const inheritDir = configValue(configSection(config, 'flowchart'), 'inheritDir') === true
  const model = new FlowchartModel({ inheritDir, maxEdges })
  if (title) model.title = title
  const edits: EditCollector = []
  // Node data may end its line with blanks.
  const normalised = replaceRecorded(text, /\}(\s*)\n/g, edits, () => '}\n')
  const cursor = new TokenCursor<FlowToken>('flowchart', text, lexFlowchart(normalised), {
    placeOf: start => mapOffsetThroughEdits(edits[0]!, start),
  })
  new FlowchartParser(cursor, model).document()
  return model
}

/** A body whose "end" is still to come. */
interface OpenSubgraph {
  id?: LabelText
  title?: LabelText
  /** What the body around it holds so far; null outside of all subgraphs. */
  around: SubgraphItem[] | null
}

class FlowchartParser {
  private readonly cursor: TokenCursor<FlowToken>
  private readonly model: FlowchartModel
  private readonly open: OpenSubgraph[] = []
  private items: SubgraphItem[] | null = null
  /** Node data of a group's last vertex. */
  private pendingData: string | undefined

  constructor(cursor: TokenCursor<FlowToken>, model: FlowchartModel) {
    this.cursor = cursor
    this.model = model
  }

  private get kind(): FlowToken {
    return this.cursor.kind
  }

  private is(kind: FlowToken): boolean {
    return this.kind === kind
  }

  private skipAll(...skipped: FlowToken[]): void {
    while (skipped.includes(this.kind)) this.cursor.take()
  }

  private joined(allowed: ReadonlySet<FlowToken>, expected?: string): string {
    if (expected && !allowed.has(this.kind)) this.cursor.fail(expected)
    let text = ''
    while (allowed.has(this.kind)) text += this.cursor.take()
    return text
  }

  private id(): string {
    return this.joined(ID, "'NODE_STRING'")
  }

  private blank(): void {
    this.cursor.expect('SPACE')
  }

  private endStatement(expected = STATEMENT_END_EXPECTED): void {
    if (!STATEMENT_END.has(this.kind)) this.cursor.fail(expected)
    this.cursor.take()
  }

  // ---- The document

  document(): void {
    this.skipAll('SPACE', 'NEWLINE')
    this.cursor.expect('GRAPH', "'GRAPH', 'SPACE', 'NEWLINE'")
    this.header()
    while (this.kind !== '$end' && this.statement());
    if (this.open.length > 0) this.cursor.fail("'end'")
    if (this.kind !== '$end') this.cursor.fail(STATEMENT_START_EXPECTED)
  }

  private header(): void {
    if (this.cursor.accept('NODIR')) {
      this.model.setDirection('TB')
      return
    }
    const direction = this.cursor.expect('DIR', "'DIR', 'NODIR'")
    if (this.kind === 'SPACE') {
      this.skipAll('SPACE')
      this.cursor.expect('NEWLINE', "'NEWLINE', 'SPACE'")
    } else {
      if (this.kind !== 'SEMI' && this.kind !== 'NEWLINE') this.cursor.fail("'SEMI', 'NEWLINE', 'SPACE'")
      this.cursor.take()
    }
    this.model.setDirection(direction)
  }

  /** False at an "end" that ends nothing. */
  private statement(): boolean {
    const { cursor, model } = this
    switch (this.kind) {
      case 'end':
        return this.closeSubgraph()
      case 'SEMI':
      case 'NEWLINE':
      case 'SPACE':
      case 'EOF':
        cursor.take()
        return true
      case 'subgraph':
        this.openSubgraph()
        return true
      case 'acc_title': {
        cursor.take()
        const title = cursor.expect('acc_title_value').trim()
        model.setAccTitle(title)
        this.items?.push(title)
        return true
      }
      case 'acc_descr':
      case 'acc_descr_multiline_value': {
        if (this.kind === 'acc_descr') cursor.take()
        const isBlock = this.kind === 'acc_descr_multiline_value'
        const text = (isBlock ? cursor.take() : cursor.expect('acc_descr_value')).trim()
        model.setAccDescription(text)
        this.items?.push(text)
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
    if (!ID.has(this.kind)) cursor.fail(STATEMENT_START_EXPECTED)
    const ids = this.vertices()
    this.items?.push(ids)
    return true
  }

  // ---- Subgraphs

  private openSubgraph(): void {
    const { cursor } = this
    cursor.take()
    const header: OpenSubgraph = { around: this.items }
    if (STATEMENT_END.has(this.kind)) cursor.take()
    else {
      cursor.expect('SPACE', "'SPACE', 'SEMI', 'NEWLINE', 'EOF'")
      const text = this.subgraphTitle()
      header.id = text
      header.title = text
      if (cursor.accept('SQS')) {
        header.title = this.label()
        cursor.expect('SQE', `'SQE', ${LABEL_TEXT_EXPECTED}`)
      }
      this.endStatement(`${STATEMENT_END_EXPECTED}, 'SQS'`)
    }
    this.open.push(header)
    this.items = []
  }

  private subgraphTitle(): LabelText {
    const quoted = this.quotedType()
    if (!quoted && !TITLE.has(this.kind)) this.cursor.fail("'NODE_STRING', 'STR', 'MD_STR'")
    const type = quoted === 'markdown' ? 'markdown' : 'text'
    return { text: this.cursor.take() + this.joined(TITLE), type }
  }

  private closeSubgraph(): boolean {
    const closed = this.open.pop()
    if (!closed) return false
    this.cursor.take()
    const id = this.model.addSubGraph(closed.id, this.items ?? [], closed.title)
    this.items = closed.around
    this.items?.push(id)
    return true
  }

  // ---- Vertices and links

  /** The ids of a statement, its last group first. */
  private vertices(): string[] {
    const { cursor, model } = this
    let group = this.group()
    this.applyPendingData(group)
    const groups = [group]
    while (this.kind === 'LINK' || this.kind === 'START_LINK' || this.kind === 'LINK_ID') {
      const id = this.kind === 'LINK_ID' ? cursor.take() : undefined
      const spec = this.link()
      const next = this.group()
      this.applyPendingData(next)
      model.addLink(group, next, { ...spec, ...(id !== undefined && { id }) })
      groups.push(next)
      group = next
    }
    this.endStatement()
    return groups.reverse().flat()
  }

  private applyPendingData(group: readonly string[]): void {
    if (this.pendingData !== undefined)
      this.model.addVertex(group.at(-1)!, undefined, undefined, undefined, this.pendingData)
    this.pendingData = undefined
  }

  private link(): LinkSpec {
    const { cursor } = this
    if (this.kind === 'LINK') {
      const spec = destructLink(cursor.take())
      if (!cursor.accept('PIPE')) return spec
      const text = this.label()
      cursor.expect('PIPE', `'PIPE', ${LABEL_TEXT_EXPECTED}`)
      cursor.accept('SPACE')
      return { ...spec, text }
    }
    const opening = cursor.expect('START_LINK', "'LINK', 'START_LINK'")
    const quoted = this.quotedType()
    const words = kinds('EDGE_TEXT', 'UNICODE_TEXT')
    if (!quoted && !words.has(this.kind)) cursor.fail("'EDGE_TEXT', 'STR', 'MD_STR'")
    const text = { text: cursor.take() + this.joined(words), type: quoted ?? 'text' }
    return { ...destructLink(cursor.expect('LINK', "'LINK', 'EDGE_TEXT'"), opening), text }
  }

  /** Vertices joined by "&". */
  private group(): string[] {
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
        if (data !== undefined) cursor.fail("'AMP'")
        return group
      }
      cursor.take()
      this.blank()
      this.skipAll('SPACE')
      const next = this.vertex()
      if (data !== undefined) this.model.addVertex(group.at(-1)!, undefined, undefined, undefined, data)
      group.push(next)
    }
  }

  private shapeData(): string | undefined {
    return this.kind === 'SHAPE_DATA' ? this.joined(kinds('SHAPE_DATA')) : undefined
  }

  private vertex(): string {
    const id = this.id()
    const { label, shape } = this.shape()
    this.model.addVertex(id, label, shape)
    if (this.cursor.accept('STYLE_SEPARATOR')) this.model.setClass(id, this.id())
    return id
  }

  private shape(): { label?: LabelText; shape?: string } {
    const { cursor } = this
    const opener = this.kind
    if (cursor.accept('VERTEX_WITH_PROPS_START')) {
      cursor.expect('NODE_STRING')
      cursor.expect('COLON')
      cursor.expect('NODE_STRING')
      cursor.expect('PIPE')
      return { label: this.closedLabel('SQE'), shape: 'rect' }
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

  private closedLabel(close: FlowToken): LabelText {
    const label = this.label()
    this.cursor.expect(close, `'${close}', ${LABEL_TEXT_EXPECTED}`)
    return label
  }

  private quotedType(): LabelType | undefined {
    if (this.kind === 'STR') return 'string'
    return this.kind === 'MD_STR' ? 'markdown' : undefined
  }

  private label(): LabelText {
    const quoted = this.quotedType()
    if (!quoted && !LABEL.has(this.kind))
      this.cursor.fail(`${LABEL_TEXT_EXPECTED}, 'TAGEND', 'STR', 'MD_STR'`)
    return { text: this.cursor.take() + this.joined(LABEL), type: quoted ?? 'text' }
  }

  // ---- Styles and classes

  private style(): void {
    this.cursor.take()
    this.blank()
    const id = this.id()
    this.blank()
    this.model.addVertex(id, undefined, undefined, this.styles())
    this.endStatement()
  }

  private classDefinition(): void {
    this.cursor.take()
    this.blank()
    const names = this.id()
    this.blank()
    this.model.addClass(names, this.styles())
    this.endStatement()
  }

  private classes(): void {
    this.cursor.take()
    this.blank()
    const ids = this.id()
    this.blank()
    this.model.setClass(ids, this.id())
    this.endStatement()
  }

  private styles(): string[] {
    const list: string[] = []
    do list.push(this.joined(STYLE, "'NODE_STRING', 'NUM', 'COLON', 'BRKT'"))
    while (this.cursor.accept('COMMA'))
    return list
  }

  private linkStyle(): void {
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

  private click(): void {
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

  private clickLink(ids: string, url: string): void {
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
