// Typeset formulas, remembered: the same one is drawn again whenever its reply is.
import { createMemo } from '@/tarn/memo'
import { typesetToSvg } from './typesetter'

/** Lengths are in ex, the height of a small letter. */
export interface RenderedFormula {
  /** SVG text without a size of its own. */
  xml: string
  widthEx: number
  heightEx: number
  /** How far it reaches below the baseline. */
  depthEx: number
}

const MAX_CACHED_FORMULAS = 400
const formulaCache = new Map<string, RenderedFormula | null>()

/**
 * A short formula can ask for any size, and a phone paints all of it at once. So wide, high and large are some hundred
 * letters in a row, two screens of equations, and a matrix that fills one.
 */
const MAX_SIZE_EX = { width: 1200, height: 200, area: 12_000 }
/** In running text, which can't be moved sideways: what is wider can be read only as it was written. */
const MAX_INLINE_WIDTH_EX = 100

/** Null when the formula can't be typeset, which is remembered as well. */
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

const SIZE_ATTRIBUTES = /\s(?:style|width|height|role|focusable|aria-hidden)="[^"]*"/g

/**
 * Colours, styles and some symbols may be given as an address, and drawing them would ask its host. So links and
 * pictures are refused, and in whatever else is written, the characters that an address or a function needs.
 */
const COULD_LOAD = /<(?:a|image)\b|href=|\s(?!xmlns=|transform=)[\w:-]+="[^"]*[^\w\s.,:;#%+"-]/

/** The formulas of a growing text change with every word; here they push no finished one out. */
const cachedDraft = createMemo<RenderedFormula | null>(16)

/** For a formula that may still be written. */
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
      svg.slice(opening).replace(/ data-[\w-]+="[^"]*"/g, '')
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

export function exToPx(ex: number, fontSize: number): number {
  return ex * fontSize * 0.442
}
