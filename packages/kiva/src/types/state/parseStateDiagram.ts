// From the text of a state diagram to its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexStateDiagram, type StateToken } from './lexState.ts'
import { StateDiagramModel } from './model.ts'
import type { StateDocument, StateStatement } from './tree.ts'

const EXPECTED_STATEMENT =
  "'NL', 'ID', 'HIDE_EMPTY', 'scale', 'COMPOSIT_STATE', 'STATE_DESCR', 'FORK', 'JOIN', 'CHOICE', 'CONCURRENT', 'note', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'CLICK', 'classDef', 'style', 'class', 'direction_tb', 'direction_bt', 'direction_rl', 'direction_lr', 'EDGE_STATE'"

export function parseStateDiagram(
  text: string,
  _config: DiagramConfig,
  title: string | undefined,
): StateDiagramModel {
  const model = new StateDiagramModel()
  if (title) model.title = title
  new StateParser(text, model).document()
  return model
}

class StateParser {
  private readonly cursor: TokenCursor<StateToken>
  private readonly model: StateDiagramModel
  /** What is open: the diagram's own statements, and those of the composite states around the current one. */
  private readonly open: StateDocument[] = [[]]

  constructor(source: string, model: StateDiagramModel) {
    this.cursor = new TokenCursor('state', source, lexStateDiagram(source), {
      nameOf: kind => (kind === 'STRAY' ? 'INVALID' : kind),
    })
    this.model = model
  }

  document(): void {
    const { cursor, open } = this
    while (cursor.accept('NL'));
    cursor.expect('SD', "'NL', 'SD'")
    while (cursor.kind !== '$end' || open.length > 1) this.statement()
    this.model.setRootDoc(open[0]!)
  }

  private statement(): void {
    const read = this.statements[this.cursor.kind as keyof typeof this.statements]
    if (!read || (this.cursor.kind === 'STRUCT_STOP' && this.open.length === 1))
      this.cursor.fail(`${this.open.length > 1 ? "'STRUCT_STOP'" : "'$end'"}, ${EXPECTED_STATEMENT}`)
    read()
  }

  private add(entry: StateDocument[number]): void {
    if (entry !== 'nl') this.open.at(-1)!.push(entry)
  }

  /** What follows up to the closing brace stands in it. */
  private enter(id: string, description: string): void {
    this.cursor.take()
    const doc: StateDocument = []
    this.add({ stmt: 'state', id, type: 'default', description, doc })
    this.open.push(doc)
  }

  /** Two tokens: a keyword, and a value that can be of one kind only. */
  private valueOf(kind: StateToken): string {
    this.cursor.take()
    return this.cursor.expect(kind).trim()
  }

  private readonly statements = {
    NL: () => void this.cursor.take(),
    ID: () => this.stateOrRelation(),
    EDGE_STATE: () => this.stateOrRelation(),
    STATE_DESCR: () => this.describedState(),
    COMPOSIT_STATE: () => {
      const name = this.cursor.take()
      if (this.cursor.kind === 'STRUCT_START') this.enter(name, '')
      else this.add(name)
    },
    STRUCT_STOP: () => {
      this.cursor.take()
      this.open.pop()
    },
    FORK: () => this.add({ stmt: 'state', id: this.cursor.take(), type: 'fork' }),
    JOIN: () => this.add({ stmt: 'state', id: this.cursor.take(), type: 'join' }),
    CHOICE: () => this.add({ stmt: 'state', id: this.cursor.take(), type: 'choice' }),
    CONCURRENT: () => {
      this.cursor.take()
      this.add({ stmt: 'state', id: this.model.getDividerId(), type: 'divider' })
    },
    note: () => this.note(),
    classDef: () =>
      this.add({
        stmt: 'classDef',
        id: this.valueOf('CLASSDEF_ID'),
        classes: this.cursor.expect('CLASSDEF_STYLEOPTS').trim(),
      }),
    style: () =>
      this.add({
        stmt: 'style',
        id: this.valueOf('STYLE_IDS'),
        styleClass: this.cursor.expect('STYLEDEF_STYLEOPTS').trim(),
      }),
    class: () =>
      this.add({
        stmt: 'applyClass',
        id: this.valueOf('CLASSENTITY_IDS'),
        styleClass: this.cursor.expect('STYLECLASS').trim(),
      }),
    CLICK: () => this.click(),
    acc_title: () => {
      const text = this.valueOf('acc_title_value')
      this.model.setAccTitle(text)
      this.add(text)
    },
    acc_descr: () => this.accDescription(this.valueOf('acc_descr_value')),
    acc_descr_multiline_value: () => {
      // An empty one follows where the text ends without a closing brace.
      const text = this.cursor.take().trim()
      if (text) this.accDescription(text)
    },
    scale: () => {
      this.add(this.cursor.take())
      this.cursor.expect('WIDTH')
    },
    HIDE_EMPTY: () => this.add(this.cursor.take()),
    direction_tb: () => this.direction(),
    direction_bt: () => this.direction(),
    direction_rl: () => this.direction(),
    direction_lr: () => this.direction(),
  }

  private accDescription(text: string): void {
    this.model.setAccDescription(text)
    this.add(text)
  }

  private direction(): void {
    const value = this.cursor.kind.slice(-2).toUpperCase()
    this.cursor.take()
    this.add({ stmt: 'dir', value })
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

  private stateOrRelation(): void {
    const { cursor, model } = this
    const first = this.parseStateRef()
    const second = cursor.accept('-->') ? this.parseStateRef() : undefined
    const description = cursor.kind === 'DESCR' ? { description: model.trimColon(cursor.take()) } : {}
    this.add(
      second
        ? { stmt: 'relation', state1: first, state2: second, ...description }
        : { ...first, ...description },
    )
  }

  /** `state "A description" as A` */
  private describedState(): void {
    const { cursor } = this
    const written = cursor.take()
    cursor.expect('AS')
    const name = cursor.expect('ID')
    if (cursor.kind === 'STRUCT_START') {
      this.enter(name, written)
      return
    }
    const [id = '', more] = name.split(':', 2)
    const description = written.trim()
    this.add({
      stmt: 'state',
      id,
      type: 'default',
      description: more === undefined ? description : [description, more],
    })
  }

  private note(): void {
    const { cursor } = this
    const keyword = cursor.take()
    if (cursor.kind === 'left_of' || cursor.kind === 'right_of') {
      const position = cursor.take()
      const id = cursor.expect('ID').trim()
      this.add({ stmt: 'state', id, note: { position, text: cursor.expect('NOTE_TEXT').trim() } })
      return
    }
    cursor.expect('NOTE_TEXT', "'NOTE_TEXT', 'left_of', 'right_of'")
    cursor.expect('AS')
    cursor.expect('ID')
    this.add(keyword)
  }

  private click(): void {
    const { cursor } = this
    cursor.take()
    const id = this.parseStateRef()
    const isHref = cursor.accept('HREF')
    const url = cursor.expect('STRING', isHref ? undefined : "'STRING', 'HREF'")
    const tooltip = isHref ? '' : cursor.expect('STRING')
    // Blanks swallow the line end behind them.
    if (!cursor.followsLineFeed) cursor.expect('NL')
    this.add({ stmt: 'click', id, url, tooltip })
  }
}
