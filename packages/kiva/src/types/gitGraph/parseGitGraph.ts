// Parses the commands of a git graph, and applies them to an empty repository.
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import {
  type DiagramTexts,
  HIDDEN_TOKENS,
  readStatements,
  skipLineBreaks,
} from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken,
  keywordToken,
  NEWLINE,
  STRING,
  unquoteString,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { CommitType, type GitCommand, type GitCommit, GitRepository } from './gitRepository.ts'

export type GitGraphDirection = 'LR' | 'TB' | 'BT'

export interface GitGraphModel extends DiagramTexts {
  type: 'gitGraph'
  direction: GitGraphDirection
  /**
   * Iteration order matters: placeCommits looks up each parent among the commits it has already
   * placed, so parents must come before their children.
   */
  commits: ReadonlyMap<string, GitCommit>
  branches: ReadonlyMap<string, string | null>
  /** Names of all branches, in the order of their lanes. */
  lanes: readonly string[]
  currentBranch: string
  head: GitCommit | null
  /** Warnings about ids that belong to more than one commit. */
  warnings: readonly string[]
}

/**
 * Dots and slashes are allowed inside a name but not at its end: `feature/a.b` matches whole,
 * while `v1.` gives `v1` and leaves the dot.
 */
const REFERENCE: TokenDef = { name: 'REFERENCE', pattern: /\w(?:[-\w./]*[-\w])?/ }

/** Creates the token of a keyword. A longer word that starts with the keyword is the name of a branch instead. */
const wordToken = (name: string): TokenDef => ({ name, pattern: name, longer: [REFERENCE] })
/**
 * These names need no `longer`: they end in a colon, which REFERENCE can't contain, so none of
 * them can be the start of a branch name.
 */
const literalToken = (name: string): TokenDef => ({ name, pattern: name })

const TOKENS: readonly TokenDef[] = [
  wordToken('cherry-pick'),
  literalToken('gitGraph:'),
  wordToken('HIGHLIGHT'),
  { ...keywordToken('gitGraph'), longer: [REFERENCE] },
  ...['checkout', 'REVERSE'].map(wordToken),
  literalToken('parent:'),
  ...['commit', 'NORMAL', 'branch'].map(wordToken),
  literalToken('order:'),
  wordToken('switch'),
  literalToken('type:'),
  wordToken('merge'),
  ...['msg:', 'tag:', 'id:'].map(literalToken),
  ...['LR', 'TB', 'BT'].map(wordToken),
  literalToken(':'),
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(/[-\w./]*[-\w]/),
  { name: 'INT', pattern: /0|[1-9]\d*(?!\.)/, first: '0123456789' },
  STRING,
  NEWLINE,
  ...HIDDEN_TOKENS,
  REFERENCE,
]

/**
 * Optional fields stay absent when they aren't written, so spreading the result into a command
 * adds no keys for them.
 */
interface CommandAttributes {
  id?: string
  tags: string[]
  commitType?: CommitType
  message?: string
  parent?: string
}

/**
 * The kind of a token is its index in TOKENS, so the kinds follow when entries are added or moved.
 */
const KIND_BY_NAME = new Map(TOKENS.map(({ name }, kind) => [name, kind]))

/**
 * Reads the whole text into commands before applying the first one, so a syntax error ends the
 * call before a repository exists. Settings of the wrong type count as unset: a numeric
 * `mainBranchName` gives `main`, and a `mainBranchOrder` written as a string gives 0.
 */
export function parseGitGraph(text: string, config: DiagramConfig, title?: string): GitGraphModel {
  const { direction, commands, texts } = new GitGraphParser(text).read(title)
  const section = readConfigSection(config, 'gitGraph')
  const mainName = readConfigValue(section, 'mainBranchName')
  const mainOrder = readConfigValue(section, 'mainBranchOrder')
  const repository = new GitRepository(
    typeof mainName === 'string' ? mainName : 'main',
    typeof mainOrder === 'number' ? mainOrder : 0,
  )
  for (const command of commands) repository.apply(command)
  const { commits, branches, lanes, currentBranch, head, warnings } = repository
  return {
    type: 'gitGraph',
    ...texts,
    direction,
    commits,
    branches,
    lanes,
    currentBranch,
    head,
    warnings,
  }
}

class GitGraphParser {
  private readonly parser: TokenParser
  /**
   * Filled by readCommand as a side effect while readStatements runs, so it is complete only after
   * that call. An instance serves a single `read`.
   */
  private readonly commands: GitCommand[] = []

  constructor(text: string) {
    this.parser = new TokenParser(tokenize(text, TOKENS, 'gitGraph'), TOKENS, 'gitGraph')
  }

  read(title?: string): { direction: GitGraphDirection; commands: GitCommand[]; texts: DiagramTexts } {
    skipLineBreaks(this.parser)
    const direction = this.readHeader()
    const expected = 'a statement, a title, or a line break'
    const texts = readStatements(this.parser, () => this.readCommand(), expected, title)
    return { direction, commands: this.commands, texts }
  }

  /**
   * The `!` holds only for names that TOKENS lists. The same goes for `expect`.
   */
  private accept(name: string): boolean {
    return this.parser.accept(KIND_BY_NAME.get(name)!)
  }

  private expect(name: string): string {
    return this.parser.expect(KIND_BY_NAME.get(name)!)
  }

  /**
   * A direction counts only if a colon follows it: `gitGraph TB:` gives TB. In `gitGraph TB`
   * without a colon, the word stays unread for the statements that follow, and the direction is
   * LR. A plain `gitGraph` or `gitGraph :` also gives LR.
   */
  private readHeader(): GitGraphDirection {
    const { parser } = this
    if (this.accept('gitGraph:')) return 'LR'
    this.expect('gitGraph')
    const direction = parser.text()
    const isDirection = direction === 'LR' || direction === 'TB' || direction === 'BT'
    // Looks one token ahead, because the direction may be consumed only once the colon is certain.
    if (isDirection && parser.kinds[parser.i + 1] === KIND_BY_NAME.get(':')) parser.take()
    return this.accept(':') && isDirection ? direction : 'LR'
  }

  /**
   * Returns false without consuming a token if no command starts here, so that readStatements can
   * tell a command from other input.
   */
  private readCommand(): boolean {
    const { commands } = this
    if (this.accept('commit')) commands.push({ type: 'commit', ...this.readAttributes('type:', 'msg:') })
    else if (this.accept('branch')) {
      const name = this.readName()
      // A branch without `order:` gets order 0, the same as the main branch has by default.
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

  /**
   * A bare keyword such as `merge` has its own token kind and fails here. In quotes it is a
   * STRING, so `branch "merge"` works.
   */
  private readName(): string {
    const { parser } = this
    if (parser.kind === KIND_BY_NAME.get('STRING')) return unquoteString(parser.take())
    return parser.kind === KIND_BY_NAME.get('REFERENCE') ? parser.take() : parser.fail('a branch name')
  }

  /**
   * Reads attributes in any order. All commands support "id:" and "tag:". `more` contains the other attributes that the
   * current command supports.
   */
  private readAttributes(...more: readonly ('type:' | 'msg:' | 'parent:')[]): CommandAttributes {
    const attributes: CommandAttributes = { tags: [] }
    // Checks `more` before touching the parser, so an attribute that the command doesn't support
    // stays unread and ends the loop. For example, `merge a msg: "x"` stops before `msg:`.
    const accept = (name: (typeof more)[number]) => more.includes(name) && this.accept(name)
    // Repeated tags add up, while any other repeated attribute replaces the earlier value. `commit
    // id: "a" tag: "x" tag: "y" "text"` gives the id `a`, the tags `x` and `y`, and the message
    // `text`.
    for (;;) {
      if (this.accept('id:')) attributes.id = this.takeString()
      else if (this.accept('tag:')) attributes.tags.push(this.takeString())
      else if (accept('type:')) attributes.commitType = this.readCommitType()
      else if (accept('parent:')) attributes.parent = this.takeString()
      else if (accept('msg:') || (more.includes('msg:') && this.parser.kind === KIND_BY_NAME.get('STRING')))
        attributes.message = this.takeString()
      else return attributes
    }
  }

  private takeString(): string {
    return unquoteString(this.expect('STRING'))
  }

  /**
   * The token names double as keys of CommitType, so each must be spelled like its enum member.
   * Merge and cherry-pick can't be chosen as a type.
   */
  private readCommitType(): CommitType {
    for (const kind of ['NORMAL', 'REVERSE', 'HIGHLIGHT'] as const)
      if (this.accept(kind)) return CommitType[kind]
    return this.parser.fail('NORMAL, REVERSE, or HIGHLIGHT')
  }
}
