// A diagram type that accepts any text made of its tokens. They include all tokens that the real grammars share.
import type { DiagramDefinition } from '../contract/diagramDefinition.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  DIRECTIVE,
  NEWLINE,
  SINGLE_LINE_COMMENT,
  STRING,
  TITLE,
  WHITESPACE,
  YAML,
} from '../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../reading/tokenize.ts'
import { TokenParser } from '../reading/tokenParser.ts'

const table: TokenDef[] = [
  ...[ACC_DESCR, ACC_TITLE, TITLE, STRING, NEWLINE, WHITESPACE, YAML, DIRECTIVE, SINGLE_LINE_COMMENT],
  { name: 'WORD', pattern: /[\w-]+/ },
  { name: 'SIGN', pattern: /[^\w\s!]/ },
]

/** "!" isn't a token, and "?" always causes a syntax error. */
export function permissiveGrammar(type: string): DiagramDefinition {
  return {
    type,
    parse(text) {
      const parser = new TokenParser(tokenize(text, table, type), table, type)
      while (parser.kind >= 0) if (parser.take() === '?') parser.fail('an answer')
      return {}
    },
    render: () => ({ svg: '', width: 0, height: 0, links: [] }),
  }
}
