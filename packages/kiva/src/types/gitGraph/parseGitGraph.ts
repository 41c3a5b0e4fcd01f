// Reads the commands of a git graph and replays them.
import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { HIDDEN_TOKENS, type OwnTexts, readStatements, skipLineBreaks } from '../../reading/ownTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken,
  keywordToken,
  NEWLINE,
  STRING,
  unquoteString,
} from '../../reading/sharedTokens.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { CommitType, type GitCommand, type GitCommit, GitRepository } from './repository.ts'

export type GitDirection = 'LR' | 'TB' | 'BT'

export interface GitGraphModel extends OwnTexts {
  type: 'gitGraph'
  direction: GitDirection
  commits: ReadonlyMap<string, GitCommit>
  branches: ReadonlyMap<string, string | null>
  /** All branches, in the order of their lanes. */
  lanes: readonly string[]
  currentBranch: string
  head: GitCommit | null
  /** Ids that more than one commit has. */
  warnings: readonly string[]
}

const REFERENCE: TokenDef = { name: 'REFERENCE', pattern: /\w(?:[-\w./]*[-\w])?/ }

/** Names may begin with any of these. */
const word = (name: string): TokenDef => ({ name, pattern: name, longer: [REFERENCE] })
const literal = (name: string): TokenDef => ({ name, pattern: name })

const TOKENS: readonly TokenDef[] = [
  word('cherry-pick'),
  literal('gitGraph:'),
  word('HIGHLIGHT'),
  { ...keywordToken('gitGraph'), longer: [REFERENCE] },
  ...['checkout', 'REVERSE'].map(word),
  literal('parent:'),
  ...['commit', 'NORMAL', 'branch'].map(word),
  literal('order:'),
  word('switch'),
  literal('type:'),
  word('merge'),
  ...['msg:', 'tag:', 'id:'].map(literal),
  ...['LR', 'TB', 'BT'].map(word),
  literal(':'),
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(/[-\w./]*[-\w]/),
  { name: 'INT', pattern: /0|[1-9]\d*(?!\.)/, first: '0123456789' },
  STRING,
  NEWLINE,
  ...HIDDEN_TOKENS,
  REFERENCE,
]

interface Attributes {
  id?: string
  tags: string[]
  kind?: CommitType
  message?: string
  parent?: string
}

const KINDS = new Map(TOKENS.map(({ name }, kind) => [name, kind]))

export function parseGitGraph(text: string, config: DiagramConfig, title?: string): GitGraphModel {
  const { direction, commands, texts } = new GitGraphParser(text).read(title)
  const section = configSection(config, 'gitGraph')
  const mainName = configValue(section, 'mainBranchName')
  const mainOrder = configValue(section, 'mainBranchOrder')
  const repository = new GitRepository(
    typeof mainName === 'string' ? mainName : 'main',
    typeof mainOrder === 'number' ? mainOrder : 0,
  )
  for (const command of commands) repository.apply(command)
  const { commits, branches, lanes, currentBranch, head, warnings } = repository
  return { type: 'gitGraph', ...texts, direction, commits, branches, lanes, currentBranch, head, warnings }
}

class GitGraphParser {
  private readonly parser: TokenParser
  private readonly commands: GitCommand[] = []

  constructor(text: string) {
    this.parser = new TokenParser(tokenize(text, TOKENS, 'gitGraph'), TOKENS, 'gitGraph')
  }

  read(title?: string): { direction: GitDirection; commands: GitCommand[]; texts: OwnTexts } {
    skipLineBreaks(this.parser)
    const direction = this.readHeader()
    const expected = 'a statement, a title, or a line break'
    const texts = readStatements(this.parser, () => this.readCommand(), expected, title)
    return { direction, commands: this.commands, texts }
  }

  private accept(name: string): boolean {
    return this.parser.accept(KINDS.get(name)!)
  }

  private expect(name: string): string {
    return this.parser.expect(KINDS.get(name)!)
  }

  private readHeader(): GitDirection {
    const { parser } = this
    if (this.accept('gitGraph:')) return 'LR'
    this.expect('gitGraph')
    const direction = parser.text()
    const isDirection = direction === 'LR' || direction === 'TB' || direction === 'BT'
    if (isDirection && parser.kinds[parser.i + 1] === KINDS.get(':')) parser.take()
    return this.accept(':') && isDirection ? direction : 'LR'
  }

  private readCommand(): boolean {
    const { commands } = this
    if (this.accept('commit')) commands.push({ type: 'commit', ...this.readAttributes('type:', 'msg:') })
    else if (this.accept('branch')) {
      const name = this.readName()
      commands.push({ type: 'branch', name, order: this.accept('order:') ? Number(this.expect('INT')) : 0 })
    } else if (this.accept('checkout') || this.accept('switch'))
      commands.push({ type: 'checkout', name: this.readName() })
    else if (this.accept('merge'))
      commands.push({ type: 'merge', name: this.readName(), ...this.readAttributes('type:') })
    else if (this.accept('cherry-pick'))
      commands.push({ type: 'cherry-pick', ...this.readAttributes('parent:') })
    else return false
    return true
  }

  private readName(): string {
    const { parser } = this
    if (parser.kind === KINDS.get('STRING')) return unquoteString(parser.take())
    return parser.kind === KINDS.get('REFERENCE') ? parser.take() : parser.fail('a branch name')
  }

  /** Any number of them in any order. Every command knows "id:" and "tag:", and `more`. */
  private readAttributes(...more: readonly ('type:' | 'msg:' | 'parent:')[]): Attributes {
    const attributes: Attributes = { tags: [] }
    const accept = (name: (typeof more)[number]) => more.includes(name) && this.accept(name)
    for (;;) {
      if (this.accept('id:')) attributes.id = this.takeString()
      else if (this.accept('tag:')) attributes.tags.push(this.takeString())
      else if (accept('type:')) attributes.kind = this.readKind()
      else if (accept('parent:')) attributes.parent = this.takeString()
      else if (accept('msg:') || (more.includes('msg:') && this.parser.kind === KINDS.get('STRING')))
        attributes.message = this.takeString()
      else return attributes
    }
  }

  private takeString(): string {
    return unquoteString(this.expect('STRING'))
  }

  private readKind(): CommitType {
    for (const kind of ['NORMAL', 'REVERSE', 'HIGHLIGHT'] as const)
      if (this.accept(kind)) return CommitType[kind]
    return this.parser.fail('NORMAL, REVERSE, or HIGHLIGHT')
  }
}
