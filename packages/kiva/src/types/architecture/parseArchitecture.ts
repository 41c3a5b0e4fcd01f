// Parses architecture diagrams. Groups are added to the model first, so a service may be declared before its group.
import { readStatements, skipLineBreaks } from '../../reading/diagramTexts.ts'
import { unquoteString } from '../../reading/sharedTokenDefinitions.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import {
  type ArchitectureEdge,
  type ArchitectureGroup,
  type ArchitectureJunction,
  ArchitectureModel,
  type ArchitectureService,
  type RowOrColumnAlignment,
  type SideLetter,
} from './model.ts'
import { ARCHITECTURE_TOKENS, type ArchitectureToken, architectureTokenKind } from './tokens.ts'

const EXPECTED_STATEMENT = 'a group, a service, a junction, an edge, an alignment, a title, or a line break'

export function parseArchitecture(diagramText: string, frontMatterTitle?: string): ArchitectureModel {
  return new ArchitectureReader(diagramText).read(frontMatterTitle)
}

/**
 * Collects the statements in one list per kind while reading, and builds the model only at the
 * end. This lets statements refer to ids that are declared further down.
 */
class ArchitectureReader {
  private readonly parser: TokenParser
  private readonly groups: ArchitectureGroup[] = []
  private readonly services: Omit<ArchitectureService, 'type'>[] = []
  private readonly junctions: Omit<ArchitectureJunction, 'type'>[] = []
  private readonly edges: ArchitectureEdge[] = []
  private readonly alignments: RowOrColumnAlignment[] = []

  constructor(text: string) {
    const tokens = tokenize(text, ARCHITECTURE_TOKENS, 'architecture')
    this.parser = new TokenParser(tokens, ARCHITECTURE_TOKENS, 'architecture')
  }

  read(frontMatterTitle?: string): ArchitectureModel {
    skipLineBreaks(this.parser)
    this.expect('architecture-beta')
    const texts = readStatements(
      this.parser,
      () => this.readStatement(),
      EXPECTED_STATEMENT,
      frontMatterTitle,
    )
    const model = Object.assign(new ArchitectureModel(), texts)
    // Groups keep their order in the text, and the model rejects unknown parents. A nested group
    // must therefore come after the group that contains it, unlike services and junctions.
    for (const group of this.groups) model.addGroup(group)
    for (const service of this.services) model.addService(service)
    for (const junction of this.junctions) model.addJunction(junction)
    // Edges and alignments come last because the model checks that the nodes they name exist.
    for (const edge of this.edges) model.addEdge(edge)
    for (const alignment of this.alignments) model.addLayoutHint(alignment)
    return model
  }

  /**
   * Returns false if the current token starts none of the known statements.
   */
  private readStatement(): boolean {
    // The properties are evaluated from left to right, so their order here is the order in which
    // the tokens are read. Optional parts that are absent add no key.
    if (this.accept('group'))
      this.groups.push({ id: this.readId(), ...this.readIcon(), ...this.readTitleAndParent() })
    else if (this.accept('service')) {
      const id = this.readId()
      // A string directly after the id is text shown in place of an icon, so a service gets either
      // `iconText` or `icon`, never both.
      const iconOrText = this.is('STRING') ? { iconText: unquoteString(this.parser.take()) } : this.readIcon()
      this.services.push({ id, ...iconOrText, ...this.readTitleAndParent() })
    } else if (this.accept('junction')) this.junctions.push({ id: this.readId(), ...this.readParent() })
    else if (this.accept('align')) this.alignments.push(this.readAlignment())
    else if (this.is('ID')) this.edges.push(this.readEdge())
    else return false
    return true
  }

  private is(token: ArchitectureToken): boolean {
    return this.parser.kind === architectureTokenKind(token)
  }

  private accept(token: ArchitectureToken): boolean {
    return this.parser.accept(architectureTokenKind(token))
  }

  private expect(token: ArchitectureToken): string {
    return this.parser.expect(architectureTokenKind(token))
  }

  private readId(): string {
    return this.expect('ID')
  }

  private readIcon(): { icon?: string } {
    return this.is('ARCH_ICON') ? { icon: this.parser.take().slice(1, -1) } : {}
  }

  private readTitleAndParent(): { title?: string; in?: string } {
    const title = this.is('ARCH_TITLE') ? { title: unquoteBracketTitle(this.parser.take()) } : {}
    return { ...title, ...this.readParent() }
  }

  private readParent(): { in?: string } {
    return this.accept('in') ? { in: this.readId() } : {}
  }

  private readSide(): SideLetter {
    // The cast isn't checked at run time. It relies on the token matching only the four side
    // letters.
    return this.expect('ARROW_DIRECTION') as SideLetter
  }

  /**
   * The right end mirrors the left one: its side comes before its id. "a:R -- L:b" gives `lhsId`
   * "a", `lhsDir` "R", `rhsDir` "L" and `rhsId` "b", with all four flags false.
   */
  private readEdge(): ArchitectureEdge {
    const lhsId = this.readId()
    const lhsGroup = this.accept('ARROW_GROUP')
    this.expect(':')
    const lhsDir = this.readSide()
    const lhsInto = this.accept('ARROW_INTO')
    let title: string | undefined
    // A title splits the line into two single dashes, as in "a:R -[title]- L:b". Without a title,
    // the line is one "--" token.
    if (this.accept('-')) {
      title = unquoteBracketTitle(this.expect('ARCH_TITLE'))
      this.expect('-')
    } else if (!this.accept('--')) this.parser.fail("'--' or '-'")
    const rhsInto = this.accept('ARROW_INTO')
    const rhsDir = this.readSide()
    this.expect(':')
    const rhsId = this.readId()
    const rhsGroup = this.accept('ARROW_GROUP')
    const ends = { lhsId, lhsDir, lhsInto, lhsGroup, rhsId, rhsDir, rhsInto, rhsGroup }
    return title === undefined ? ends : { ...ends, title }
  }

  private readAlignment(): RowOrColumnAlignment {
    // "column" is only assumed here; the next line checks that the keyword is really there.
    const direction = this.accept('row') ? 'row' : 'column'
    if (direction === 'column' && !this.accept('column')) this.parser.fail("'row' or 'column'")
    // Two ids are mandatory, and more may follow until another kind of token appears. Repeated ids
    // are accepted here and rejected by `addLayoutHint`.
    const members = [this.readId(), this.readId()]
    while (this.is('ID')) members.push(this.parser.take())
    return { direction, members }
  }
}

/** Returns the text of "[title]" or "["title"]", without brackets and quotes. */
function unquoteBracketTitle(token: string): string {
  const inner = token.slice(1, -1).trim()
  // Both ends must have the same quote character, otherwise the text is kept as it is. The greedy
  // match reaches the last quote, so quotes inside the title survive.
  const quoted = /^(["'])([\s\S]*)\1$/.exec(inner)
  // Backslashes before quotes are removed only in quoted titles: ["say \"hi\""] becomes: say "hi".
  return quoted ? quoted[2]!.replace(/\\(["'])/g, '$1').trim() : inner
}
