// State of the current render: the output limit, the palette, and the caller's formulas and icons. Each value is set
// for the duration of one step and restored afterwards, even if the step throws.
import { KivaError } from '../contract/diagramError.ts'
import type { IconResolver, MathRenderer, RenderedFormula } from '../contract/options.ts'
import { seriesColorIndex } from './colors.ts'

export interface SeriesPalette {
  /** CSS declarations for the style of the root element, already escaped. */
  style: string
  /** For each series color, a text color that is readable on it; undefined if no such color can be chosen. */
  inks: readonly (string | undefined)[]
}

interface RenderContext {
  outputLimit: number
  palette: SeriesPalette
  math?: { typeset: MathRenderer; cache: Map<string, RenderedFormula | undefined> }
  icons?: { find: IconResolver; cache: Map<string, string> }
}

let context: RenderContext = { outputLimit: Number.POSITIVE_INFINITY, palette: { style: '', inks: [] } }

function withContext<T>(change: Partial<RenderContext>, callback: () => T): T {
  const before = context
  context = { ...before, ...change }
  try {
    return callback()
  } finally {
    context = before
  }
}

export function withOutputLimit<T>(outputLimit: number, callback: () => T): T {
  return withContext({ outputLimit }, callback)
}

/** Throws if `length` exceeds the output limit. While drawing, callers can pass the length of a part, to stop early. */
export function assertWithinOutputLimit(length: number): void {
  const { outputLimit } = context
  if (length > outputLimit)
    throw new KivaError(`Diagram output is longer than the limit of ${outputLimit} characters.`, 'limit')
}

export function withSeriesPalette<T>(palette: SeriesPalette, callback: () => T): T {
  return withContext({ palette }, callback)
}

export function currentPaletteStyle(): string {
  return context.palette.style
}

/**
 * Returns a `fill` attribute for text on top of this series' color. Empty if the palette has no text color for this
 * series.
 */
export function seriesInkAttr(textBackgroundSeriesIndex: number): string {
  const ink = context.palette.inks[seriesColorIndex(textBackgroundSeriesIndex)]
  return ink ? ` fill="${ink}"` : ''
}

export function withMathRenderer<T>(math: MathRenderer | undefined, callback: () => T): T {
  return withContext({ math: math && { typeset: math, cache: new Map() } }, callback)
}

export function mathEnabled(): boolean {
  return context.math !== undefined
}

/** Runs `callback` with formulas turned off, for the labels of `layoutBoldLabel`, which don't support them. */
export function withoutMath<T>(callback: () => T): T {
  return withContext({ math: undefined }, callback)
}

/**
 * Returns a formula's markup, or undefined if the caller's renderer returns nothing usable. Calls the renderer once for
 * each formula and size.
 */
export function renderMathCached(tex: string, size: number): RenderedFormula | undefined {
  const { math } = context
  if (!math) return undefined
  const key = `${size}\n${tex}`
  if (!math.cache.has(key)) math.cache.set(key, validMathMarkup(math.typeset(tex, size)))
  return math.cache.get(key)
}

function validMathMarkup(rendered: RenderedFormula | null | undefined): RenderedFormula | undefined {
  if (!rendered) return undefined
  const { width, height } = rendered
  const isSized = Number.isFinite(width) && width > 0 && Number.isFinite(height) && height > 0
  const kind = 'svg' in rendered ? 'svg' : 'html'
  const markup = rendered[kind]
  return isSized && typeof markup === 'string' ? { width, height, [kind]: markup } : undefined
}

export function withIconResolver<T>(icons: IconResolver | undefined, callback: () => T): T {
  return withContext({ icons: icons && { find: icons, cache: new Map() } }, callback)
}

/** Returns the icon's markup, or an empty string if there is none. Calls the caller's resolver once for each name. */
export function resolveIcon(iconName: string): string {
  const { icons } = context
  if (!icons) return ''
  const cached = icons.cache.get(iconName)
  if (cached !== undefined) return cached
  const markup = icons.find(iconName) || ''
  icons.cache.set(iconName, markup)
  return markup
}
