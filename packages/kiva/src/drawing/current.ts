// What holds during one render: how long the drawing may be, the palette, the caller's formulas and icons. Each is set for the
// length of a step and restored after it, also when the step fails.
import { KivaError } from '../contract/error.ts'
import type { IconResolver, MathMarkup, MathRenderer } from '../contract/options.ts'
import { slotIndex } from './colors.ts'

export interface SeriesPalette {
  /** Declarations for the root's style, escaped. */
  style: string
  /** The ink for text on each slot's colour, unless that can't be read. */
  inks: readonly (string | undefined)[]
}

interface Current {
  outputLimit: number
  palette: SeriesPalette
  math?: { typeset: MathRenderer; known: Map<string, MathMarkup | undefined> }
  icons?: { find: IconResolver; known: Map<string, string> }
}

let current: Current = { outputLimit: Number.POSITIVE_INFINITY, palette: { style: '', inks: [] } }

function during<T>(change: Partial<Current>, step: () => T): T {
  const before = current
  current = { ...before, ...change }
  try {
    return step()
  } finally {
    current = before
  }
}

export function withOutputLimit<T>(outputLimit: number, step: () => T): T {
  return during({ outputLimit }, step)
}

/** `length` is that of the drawing, or of the part of it that is certain already. */
export function refuseLongOutput(length: number): void {
  const { outputLimit } = current
  if (length > outputLimit)
    throw new KivaError(`Diagram output is longer than the limit of ${outputLimit} characters.`, 'limit')
}

export function withSeriesPalette<T>(palette: SeriesPalette, step: () => T): T {
  return during({ palette }, step)
}

export function currentPaletteStyle(): string {
  return current.palette.style
}

/** A fill attribute with the ink for text on that slot's colour, or nothing. */
export function seriesInkAttr(slot: number): string {
  const ink = current.palette.inks[slotIndex(slot)]
  return ink ? ` fill="${ink}"` : ''
}

export function withMathRenderer<T>(math: MathRenderer | undefined, step: () => T): T {
  return during({ math: math && { typeset: math, known: new Map() } }, step)
}

export function mathEnabled(): boolean {
  return current.math !== undefined
}

/** Titles and bold labels are laid out this way. */
export function withoutMath<T>(step: () => T): T {
  return during({ math: undefined }, step)
}

/** The caller is asked once for each formula and size; nothing when it has no usable answer. */
export function renderMathCached(tex: string, size: number): MathMarkup | undefined {
  const { math } = current
  if (!math) return undefined
  const key = `${size}\n${tex}`
  if (!math.known.has(key)) math.known.set(key, usable(math.typeset(tex, size)))
  return math.known.get(key)
}

function usable(answer: MathMarkup | null | undefined): MathMarkup | undefined {
  if (!answer) return undefined
  const { width, height } = answer
  const isSized = Number.isFinite(width) && width > 0 && Number.isFinite(height) && height > 0
  const kind = 'svg' in answer ? 'svg' : 'html'
  const markup = answer[kind]
  return isSized && typeof markup === 'string' ? { width, height, [kind]: markup } : undefined
}

export function withIconResolver<T>(icons: IconResolver | undefined, step: () => T): T {
  return during({ icons: icons && { find: icons, known: new Map() } }, step)
}

/** The icon's markup, asked for once a render; empty when there is none. */
export function resolveIcon(name: string): string {
  const { icons } = current
  if (!icons) return ''
  const known = icons.known.get(name)
  if (known !== undefined) return known
  const markup = icons.find(name) || ''
  icons.known.set(name, markup)
  return markup
}
