// The nine colours of code and which part of a grammar is drawn in which.

/** The dark scheme's colours. A run of code names its colour by its place here. */
export const CODE_PALETTE = [
  '#e1e4e8',
  // Comments: quieter than code, and still read on the ground of a changed line.
  '#99a2ac',
  '#f97583',
  '#9ecbff',
  '#79b8ff',
  '#b392f0',
  '#85e89d',
  '#ffab70',
  '#fdaeb7',
] as const

/** What the light scheme draws in place of a dark colour, readable on a changed line too. One without a twin stays. */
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
  // Both return to plain inside a coloured construct.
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

/** The colour of a grammar's scope; an unknown one keeps the colour around it. */
export function colorOf(syntaxScope: string | undefined, inheritedColorIndex: number): number {
  if (!syntaxScope) return inheritedColorIndex
  return (
    COLOR_OF_SCOPE.get(syntaxScope) ??
    COLOR_OF_SCOPE.get(syntaxScope.split('.', 1)[0] ?? '') ??
    inheritedColorIndex
  )
}
