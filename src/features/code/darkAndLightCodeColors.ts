// The nine colors of code, and the syntax scopes that each of them is used for.

/** Colors of the dark scheme. A run of code refers to its color by the index in this list. */
export const CODE_PALETTE = [
  '#e1e4e8',
  // Comments: less prominent than code, but still readable on the background of an added or deleted line.
  '#99a2ac',
  '#f97583',
  '#9ecbff',
  '#79b8ff',
  '#b392f0',
  '#85e89d',
  '#ffab70',
  '#fdaeb7',
] as const

/**
 * The light scheme's version of each dark color. All are also readable on added and deleted lines. The last two dark
 * colors aren't in `CODE_PALETTE`.
 */
export const LIGHT_TWIN: ReadonlyMap<string, string> = new Map([
  ['#e1e4e8', '#24292e'],
  ['#99a2ac', '#5c6570'],
  ['#79b8ff', '#005cc5'],
  ['#b392f0', '#6f42c1'],
  ['#85e89d', '#1e7833'],
  ['#f97583', '#c03341'],
  ['#9ecbff', '#032f62'],
  ['#ffab70', '#ad4a07'],
  ['#fdaeb7', '#b31d28'],
  ['#dbedff', '#032f62'],
  ['#d1d5da', '#586069'],
])

const SCOPES_BY_COLOR: readonly (readonly string[])[] = [
  // Scopes that always have the plain text color, even inside a colored construct. An example is an expression in a
  // template string.
  ['params', 'subst'],
  ['comment', 'code', 'formula'],
  ['keyword', 'doctag', 'template-tag', 'template-variable', 'type', 'meta keyword'],
  ['string', 'regexp', 'meta string', 'link'],
  [
    ...['number', 'literal', 'attr', 'attribute', 'meta', 'operator', 'variable', 'section', 'property'],
    ...['selector-attr', 'selector-class', 'selector-id'],
  ],
  ['title'],
  ['name', 'quote', 'selector-tag', 'selector-pseudo', 'addition'],
  ['built_in', 'symbol', 'bullet'],
  ['deletion'],
]

const COLOR_OF_SCOPE = new Map(
  SCOPES_BY_COLOR.flatMap((scopes, color) => scopes.map(scope => [scope, color] as const)),
)

/** Returns the color index of a scope. An unknown scope keeps the color around it. */
export function colorOf(syntaxScope: string | undefined, inheritedColorIndex: number): number {
  if (!syntaxScope) return inheritedColorIndex
  return (
    COLOR_OF_SCOPE.get(syntaxScope) ??
    COLOR_OF_SCOPE.get(syntaxScope.split('.', 1)[0] ?? '') ??
    inheritedColorIndex
  )
}
