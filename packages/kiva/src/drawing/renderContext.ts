// What holds during one render: how long the drawing may be, the palette, the caller's formulas and icons. Each is set for the
// length of a step and restored after it, also when the step fails.
import { KivaError } from '../contract/error.ts'
import type { IconResolver, MathRenderer, RenderedFormula } from '../contract/options.ts'
import { seriesColorIndex } from './colors.ts'

export interface SeriesPalette {
  /** Declarations for the root's style, escaped. */
  style: string
  /** The ink for text on each slot's colour, unless that can't be read. */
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

/** `length` is that of the drawing, or of the part of it that is certain already. */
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

/** A fill attribute with the ink for text on that slot's colour, or nothing. */
export function seriesInkAttr(seriesIndex: number): string {
  const ink = context.palette.inks[seriesColorIndex(seriesIndex)]
  return ink ? ` fill="${ink}"` : ''
}

export function withMathRenderer<T>(math: MathRenderer | undefined, callback: () => T): T {
  return withContext({ math: math && { typeset: math, cache: new Map() } }, callback)
}

export function mathEnabled(): boolean {
  return context.math !== undefined
}

/** Titles and bold labels are laid out this way. */
export function withoutMath<T>(callback: () => T): T {
  return withContext({ math: undefined }, callback)
}

/** The caller is asked once for each formula and size; nothing when it has no usable answer. */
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

/** The icon's markup, asked for once a render; empty when there is none. */
export function resolveIcon(iconName: string): string {
  const { icons } = context
  if (!icons) return ''
  const cached = icons.cache.get(iconName)
  if (cached !== undefined) return cached
  const markup = icons.find(iconName) || ''
  icons.cache.set(iconName, markup)
  return markup
}
