// Kinds of tokens in use case diagrams. Error messages contain these names. `tokenNamesUpTo` relies on their order.
const TOKEN_NAMES = [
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

export type UsecaseTokenType = (typeof TOKEN_NAMES)[number]

/** Parallel arrays with an entry for each token. `starts` and `ends` are offsets in the text. */
export interface UsecaseTokens {
  types: UsecaseTokenType[]
  starts: number[]
  ends: number[]
}

export type UsecaseTokenTypes = ReadonlySet<UsecaseTokenType>

/** Returns all names up to `last`, except for "EOF". */
const tokenNamesUpTo = (last: UsecaseTokenType) => TOKEN_NAMES.slice(1, TOKEN_NAMES.indexOf(last) + 1)

export const KEYWORD_AND_IDENTIFIER_TOKENS: UsecaseTokenTypes = new Set(tokenNamesUpTo('IDENTIFIER'))
/** Tokens that an unquoted label can consist of. */
export const LABEL_TOKENS: UsecaseTokenTypes = new Set(tokenNamesUpTo('LABEL_SYMBOL'))
export const LABEL_OR_STRING_TOKENS: UsecaseTokenTypes = new Set(tokenNamesUpTo('MARKDOWN_STRING'))

export const ARROW_TOKENS: readonly UsecaseTokenType[] = [
  ...(['DEPENDENCY_ARROW', 'GENERALIZATION', 'FORWARD_SOLID', 'BACKWARD_SOLID', 'MARKERLESS_SOLID'] as const),
  ...(['FORWARD_CIRCLE', 'BACKWARD_CIRCLE', 'FORWARD_CROSS', 'BACKWARD_CROSS'] as const),
]
/** In the order in which error messages list them. "WORD" stands for any token in `KEYWORD_AND_IDENTIFIER_TOKENS`. */
export const STYLE_VALUE_TOKEN_NAMES: readonly (UsecaseTokenType | 'WORD')[] = [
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
export const STYLE_VALUE_TOKENS: UsecaseTokenTypes = new Set([
  ...KEYWORD_AND_IDENTIFIER_TOKENS,
  ...STYLE_VALUE_TOKEN_NAMES.filter(name => name !== 'WORD'),
])
