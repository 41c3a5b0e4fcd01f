// Typesets formulas and caches the results, because a formula is rendered again whenever its reply is.
import { createMemo } from '@/tarn/memo'
import { replaceStretchedSymbols } from './stretchedSymbols'
import { typesetToSvg } from './typesetter'

/** Lengths are in ex, the height of a lower-case letter. */
export interface RenderedFormula {
  /** An SVG without a fixed size. */
  xml: string
  widthEx: number
  heightEx: number
  /** How far the formula extends below the baseline. */
  depthEx: number
}

const MAX_CACHED_FORMULAS = 400
const formulaCache = new Map<string, RenderedFormula | null>()

/**
 * Size limits, because even a short formula can request any size, and a phone paints all of it at once. They allow
 * equations as high as two screens.
 */
const MAX_SIZE_EX = { width: 1200, height: 200, area: 12_000 }
/** Limit for formulas within text, which can't be scrolled. A wider formula is shown as its source text. */
const MAX_INLINE_WIDTH_EX = 100

/** Returns null if the formula can't be typeset. Failures are cached, too. */
export function texToSvg(tex: string, isDisplayMode: boolean): RenderedFormula | null {
  const key = formulaKey(tex, isDisplayMode)
  const cached = formulaCache.get(key)
  if (cached !== undefined) return cached
  const formula = typesetIncompleteTex(tex, isDisplayMode)
  if (formulaCache.size >= MAX_CACHED_FORMULAS) formulaCache.delete(formulaCache.keys().next().value ?? key)
  formulaCache.set(key, formula)
  return formula
}

export function isFormulaCached(tex: string, isDisplayMode: boolean): boolean {
  return formulaCache.has(formulaKey(tex, isDisplayMode))
}

function formulaKey(tex: string, isDisplayMode: boolean): string {
  return (isDisplayMode ? 'D:' : 'I:') + tex
}

/** The lines and frames of a table, which the typesetter expects a style sheet to style. */
const TABLE_LINE = / class="mjx-(solid|dashed|dotted)"/g

const SIZE_ATTRIBUTES = /\s(?:style|width|height|role|focusable|aria-hidden)="[^"]*"/g

/**
 * Matches formulas to reject, because rendering them could send a request to another host. These are links, images, and
 * attributes with characters such as "/" or "(", which only addresses and functions need.
 */
const COULD_LOAD = /<(?:a|image)\b|href=|\s(?!xmlns=|transform=)[\w:-]+="[^"]*[^\w\s.,:;#%+"-]/

/**
 * Caches versions of formulas that are still being written. The cache is separate, so that they don't displace complete
 * formulas.
 */
const cachedDraft = createMemo<RenderedFormula | null>(16)

/**
 * Typesets a formula that may still be incomplete. `texToSvg` uses this function, too, so that a formula isn't typeset
 * again when its text is complete.
 */
export function typesetIncompleteTex(tex: string, isDisplayMode: boolean): RenderedFormula | null {
  return cachedDraft(formulaKey(tex, isDisplayMode), () => typesetFormula(tex, isDisplayMode))
}

function typesetFormula(tex: string, isDisplayMode: boolean): RenderedFormula | null {
  try {
    const svg = typesetToSvg(tex, isDisplayMode)
    const widthEx = parseEx(svg, /\swidth="(-?[\d.]+)ex"/)
    const heightEx = parseEx(svg, /\sheight="(-?[\d.]+)ex"/)
    if (svg.includes('data-mjx-error') || !fitsSizeLimits(widthEx, heightEx, isDisplayMode)) return null
    const opening = svg.indexOf('>')
    const xml =
      svg.slice(0, opening).replace(SIZE_ATTRIBUTES, '') +
      replaceStretchedSymbols(svg.slice(opening).replace(/ data-[\w-]+="[^"]*"/g, '')).replace(
        TABLE_LINE,
        (_, style) => ` fill="none" stroke-width="70"${style === 'solid' ? '' : ' stroke-dasharray="140"'}`,
      )
    if (COULD_LOAD.test(xml)) return null
    return { xml, widthEx, heightEx, depthEx: -parseEx(svg, /vertical-align:\s*(-?[\d.]+)ex/) || 0 }
  } catch {
    return null
  }
}

function fitsSizeLimits(width: number, height: number, isDisplayMode: boolean): boolean {
  if (!(width > 0 && height > 0)) return false
  return (
    width <= (isDisplayMode ? MAX_SIZE_EX.width : MAX_INLINE_WIDTH_EX) &&
    height <= MAX_SIZE_EX.height &&
    width * height <= MAX_SIZE_EX.area
  )
}

function parseEx(svg: string, pattern: RegExp): number {
  return Number(pattern.exec(svg)?.[1])
}

/** In the typesetter's font, 1 ex is 0.442 times the font size. */
export function exToPx(ex: number, fontSize: number): number {
  return ex * fontSize * 0.442
}
