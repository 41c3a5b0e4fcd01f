// What the text of a use case diagram is cut into. Messages name tokens as they are named here.
const NAMES = [
  ...['EOF', 'USECASE', 'ACTOR', 'SYSTEM_BOUNDARY', 'END', 'DIRECTION', 'TD', 'TB', 'BT', 'LR', 'RL', 'NOTE'],
  ...['FOR', 'JSON', 'CLASS_DEF', 'CLASS', 'STYLE', 'INCLUDE', 'EXTEND', 'TRUE', 'FALSE', 'IDENTIFIER'],
  ...['NUMBER', 'AT', 'COMMA', 'COLON', 'HASH_COLOR', 'CSS_IDENTIFIER', 'CSS_ESCAPED_COMMA', 'DASH', 'DOT'],
  ...['PERCENT', 'CSS_PUNCTUATION', 'LABEL_PUNCTUATION', 'LABEL_SYMBOL', 'PLAIN_STRING', 'MARKDOWN_STRING'],
  ...[
    'UNCLOSED_MARKDOWN_STRING',
    'COMMENT',
    'NEWLINE',
    'ACC_DESCR_BLOCK',
    'ACC_TITLE_LINE',
    'ACC_DESCR_LINE',
  ],
  ...['JSON_DECLARATION_START', 'JSON_OBJECT_LITERAL', 'UNCLOSED_JSON_OBJECT_LITERAL', 'GENERALIZATION'],
  ...[
    'DEPENDENCY_ARROW',
    'STEREOTYPE_START',
    'STEREOTYPE_END',
    'STEREOTYPE_TEXT',
    'UNCLOSED_STEREOTYPE_TEXT',
  ],
  ...['CLASS_SEPARATOR', 'FORWARD_SOLID', 'BACKWARD_SOLID', 'FORWARD_CIRCLE', 'BACKWARD_CIRCLE'],
  ...[
    'FORWARD_CROSS',
    'BACKWARD_CROSS',
    'MARKERLESS_SOLID',
    'METADATA_START',
    'LBRACE',
    'RBRACE',
    'LBRACKET',
  ],
  ...['RBRACKET', 'LPAREN', 'RPAREN'],
] as const

export type TokenName = (typeof NAMES)[number]

/** Parallel lists. A token's text is what stands between its start and its end. */
export interface UsecaseTokens {
  types: TokenName[]
  starts: number[]
  ends: number[]
}

export type TokenSet = ReadonlySet<TokenName>

/** All but the end of the text. */
const upTo = (last: TokenName) => NAMES.slice(1, NAMES.indexOf(last) + 1)

export const WORDS: TokenSet = new Set(upTo('IDENTIFIER'))
/** An unquoted label is a run of these. */
export const LABEL_TOKENS: TokenSet = new Set(upTo('LABEL_SYMBOL'))
export const LABEL_CAPABLE: TokenSet = new Set(upTo('MARKDOWN_STRING'))

export const ARROW_NAMES: readonly TokenName[] = [
  ...(['DEPENDENCY_ARROW', 'GENERALIZATION', 'FORWARD_SOLID', 'BACKWARD_SOLID', 'MARKERLESS_SOLID'] as const),
  ...(['FORWARD_CIRCLE', 'BACKWARD_CIRCLE', 'FORWARD_CROSS', 'BACKWARD_CROSS'] as const),
]
/** In the order in which a message lists them. "WORD" is any of `WORDS`. */
export const STYLE_VALUE_NAMES: readonly (TokenName | 'WORD')[] = [
  ...([
    'WORD',
    'PLAIN_STRING',
    'NUMBER',
    'HASH_COLOR',
    'CSS_IDENTIFIER',
    'CSS_ESCAPED_COMMA',
    'DASH',
  ] as const),
  ...(['DOT', 'PERCENT', 'CSS_PUNCTUATION', 'COLON', 'LPAREN', 'RPAREN', 'LBRACKET', 'RBRACKET'] as const),
  ...(['LBRACE', 'RBRACE', 'AT', 'MARKERLESS_SOLID'] as const),
]
export const STYLE_VALUE: TokenSet = new Set([...WORDS, ...STYLE_VALUE_NAMES.filter(name => name !== 'WORD')])
