// What the parser, the views and the diagram block agree on.

export const MARKDOWN_MATH = { inline: '$', display: '$$', singleDollarText: true } as const

export const VUREZAD_FENCE_LANGUAGE = 'vurezad'

/** The theme's role for each colour variable of a rendered diagram. */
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
 * Quotes, lists and emphasis nest this deep; what lies deeper shows as plain text. Without an end, a line
 * of some thousand ">" overflows the stack, and each level reads its text again.
 */
export const MAX_MARKDOWN_NESTING_DEPTH = 16
