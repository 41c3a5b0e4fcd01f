// Typeset formulas, remembered: the same one is drawn again whenever its reply is.
import { memoOf } from '@/tarn/memo'
import { typeset } from './typesetter'

/** Lengths are in ex, the height of a small letter. */
export interface Formula {
  /** SVG text without a size of its own. */
  xml: string
  widthEx: number
  heightEx: number
  /** How far it reaches below the baseline. */
  depthEx: number
}

const MOST_FORMULAS = 400
const formulas = new Map<string, Formula | null>()

/**
 * A short formula can ask for any size, and a phone paints all of it at once. So wide, high and large are some hundred
 * letters in a row, two screens of equations, and a matrix that fills one.
 */
const MOST = { width: 1200, height: 200, area: 12_000 }
/** In running text, which can't be moved sideways: what is wider can be read only as it was written. */
const WIDEST_IN_TEXT = 100

/** Null when the formula can't be typeset, which is remembered as well. */
export function texToSvg(tex: string, display: boolean): Formula | null {
  const key = formulaKey(tex, display)
  const known = formulas.get(key)
  if (known !== undefined) return known
  const formula = readFormula(tex, display)
  if (formulas.size >= MOST_FORMULAS) formulas.delete(formulas.keys().next().value ?? key)
  formulas.set(key, formula)
  return formula
}

export function isFormulaKnown(tex: string, display: boolean): boolean {
  return formulas.has(formulaKey(tex, display))
}

function formulaKey(tex: string, display: boolean): string {
  return (display ? 'D:' : 'I:') + tex
}

const SIZING = /\s(?:style|width|height|role|focusable|aria-hidden)="[^"]*"/g

/**
 * Colours, styles and some symbols may be given as an address, and drawing them would ask its host. So links and
 * pictures are refused, and in whatever else is written, the characters that an address or a function needs.
 */
const COULD_LOAD = /<(?:a|image)\b|href=|\s(?!xmlns=|transform=)[\w:-]+="[^"]*[^\w\s.,:;#%+"-]/

/** The formulas of a growing text change with every word; here they push no finished one out. */
const growing = memoOf<Formula | null>(16)

/** For a formula that may still be written. */
export function readFormula(tex: string, display: boolean): Formula | null {
  return growing(formulaKey(tex, display), () => typesetFormula(tex, display))
}

function typesetFormula(tex: string, display: boolean): Formula | null {
  try {
    const svg = typeset(tex, display)
    const widthEx = exIn(svg, /\swidth="(-?[\d.]+)ex"/)
    const heightEx = exIn(svg, /\sheight="(-?[\d.]+)ex"/)
    if (svg.includes('data-mjx-error') || !hasRoom(widthEx, heightEx, display)) return null
    const opening = svg.indexOf('>')
    const xml =
      svg.slice(0, opening).replace(SIZING, '') + svg.slice(opening).replace(/ data-[\w-]+="[^"]*"/g, '')
    if (COULD_LOAD.test(xml)) return null
    return { xml, widthEx, heightEx, depthEx: -exIn(svg, /vertical-align:\s*(-?[\d.]+)ex/) || 0 }
  } catch {
    return null
  }
}

function hasRoom(width: number, height: number, display: boolean): boolean {
  if (!(width > 0 && height > 0)) return false
  return (
    width <= (display ? MOST.width : WIDEST_IN_TEXT) && height <= MOST.height && width * height <= MOST.area
  )
}

function exIn(svg: string, pattern: RegExp): number {
  return Number(pattern.exec(svg)?.[1])
}

export function exToPx(ex: number, fontSize: number): number {
  return ex * fontSize * 0.442
}
