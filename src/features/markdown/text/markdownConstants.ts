// Constants that the parser, the components and the diagrams share.

export const MARKDOWN_MATH = { inline: '$', display: '$$', singleDollarText: true } as const

export const VUREZAD_FENCE_LANGUAGE = 'vurezad'

/** Maps the CSS variables of a rendered diagram to colors of the theme. */
export const KIVA_COLOR_ROLES = {
  '--kiva-bg': 'background',
  '--kiva-fg': 'foreground',
  '--kiva-muted': 'muted',
  '--kiva-line': 'muted',
  '--kiva-surface': 'surface',
  '--kiva-surface-alt': 'surfaceAlt',
  '--kiva-border': 'border',
  '--kiva-accent': 'accent',
  '--kiva-critical': 'critical',
} as const

/**
 * Maximum nesting of quotes, lists and emphasis. Deeper levels are shown as plain text, because a line of several
 * thousand ">" would overflow the stack.
 */
export const MAX_MARKDOWN_NESTING_DEPTH = 16
