// Parses Cynefin diagrams: the items in five domains, and the transitions between domains.
import {
  type DiagramTexts,
  HIDDEN_TOKENS,
  readStatements,
  skipLineBreaks,
} from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  keywordToken,
  NEWLINE,
  STRING,
  TITLE,
  unquoteString,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'

export type CynefinDomainName = 'complex' | 'complicated' | 'clear' | 'chaotic' | 'confusion'

export interface CynefinTransition {
  from: CynefinDomainName
  to: CynefinDomainName
  /**
   * Absent if the text has no label or an empty one.
   */
  label?: string
}

export interface CynefinModel extends DiagramTexts {
  type: 'cynefin'
  /** Only the domains that the text contains, in the order of the text. */
  domains: Map<CynefinDomainName, { name: CynefinDomainName; items: { label: string }[] }>
  transitions: CynefinTransition[]
}

/**
 * The first five entries must keep their positions, because the index constants below refer to
 * them. Later entries such as `STRING` are looked up by name instead.
 */
const CYNEFIN_TOKENS: readonly TokenDef[] = [
  { name: 'cynefin-beta:', pattern: 'cynefin-beta:' },
  keywordToken('cynefin-beta'),
  { name: '-->', pattern: '-->' },
  { name: ':', pattern: ':' },
  { name: 'DOMAIN_NAME', pattern: /complex|complicated|clear|chaotic|confusion/, first: 'c' },
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  STRING,
  NEWLINE,
  ...HIDDEN_TOKENS,
]
/** Indexes in `CYNEFIN_TOKENS`, for comparison with `parser.kind`. */
const [HEADER_WITH_COLON, HEADER, ARROW, COLON, DOMAIN] = [0, 1, 2, 3, 4]

export function parseCynefin(text: string, frontMatterTitle?: string): CynefinModel {
  const parser = new TokenParser(tokenize(text, CYNEFIN_TOKENS, 'cynefin'), CYNEFIN_TOKENS, 'cynefin')
  const stringKind = parser.kindOf('STRING')
  const domains: CynefinModel['domains'] = new Map()
  const transitions: CynefinTransition[] = []

  const readTransition = (from: CynefinDomainName) => {
    const to = parser.expect(DOMAIN) as CynefinDomainName
    const label = parser.accept(COLON) ? unquoteString(parser.expect(stringKind)) : ''
    // A transition from a domain to itself is dropped, but only after its target and label have
    // been read, so that the parser still moves past them. Spreading an empty label adds no
    // property.
    if (from !== to) transitions.push({ from, to, ...(label && { label }) })
  }
  const readStatement = () => {
    if (parser.kind !== DOMAIN) return false
    // A domain name can start a transition or a list of items. Only the token after it decides, so
    // the name is taken first.
    const name = parser.take() as CynefinDomainName
    if (parser.accept(ARROW)) {
      readTransition(name)
      return true
    }
    // A domain that occurs again continues its earlier list and keeps its place in the map. For
    // example, complex "A", clear "B", complex "C" gives complex with A and C, then clear with B.
    const items = domains.get(name)?.items ?? []
    skipLineBreaks(parser)
    while (parser.kind === stringKind) {
      items.push({ label: unquoteString(parser.take()) })
      skipLineBreaks(parser)
    }
    // Also stores a domain without items, so that the model knows that the text mentions it.
    domains.set(name, { name, items })
    // Line breaks after the items are already consumed here, whereas a transition ends directly
    // after its target or label. The different result tells `readStatements` which case it has.
    return 'open'
  }

  skipLineBreaks(parser)
  if (!parser.accept(HEADER_WITH_COLON) && !parser.accept(HEADER)) parser.fail("'cynefin-beta'")
  const expected = 'a domain, a transition, a title, or a line break'
  const texts = readStatements(parser, readStatement, expected, frontMatterTitle)
  return { type: 'cynefin', ...texts, domains, transitions }
}
