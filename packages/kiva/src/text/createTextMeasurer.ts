// Measures text with the browser's canvas, or with built-in widths if there is none.
import type { TextMeasurer } from '../contract/options.ts'
import { BOLD_BIT, ITALIC_BIT, MONOSPACE_BIT } from '../drawing/styleBits.ts'
import { effectiveFontSize, fallbackMeasurer } from '../drawing/widths.ts'

interface CanvasContext {
  font: string
  measureText(text: string): { width: number }
}

interface FontSet {
  readonly size: number
  check(font: string, text: string): boolean
}

/** Global objects that exist in browsers, but not in the phone app. */
interface Host {
  OffscreenCanvas?: new (width: number, height: number) => { getContext(kind: '2d'): CanvasContext | null }
  document?: {
    createElement(tag: 'canvas'): { getContext(kind: '2d'): CanvasContext | null }
    fonts?: FontSet
  }
  fonts?: FontSet
}

const host = globalThis as unknown as Host

const MAX_CACHED_WIDTHS = 20_000

const measurers = new Map<string, TextMeasurer>()

/**
 * Returns the measurer for a pair of font families. It is created only once, and cached until `forgetTextWidths` is
 * called.
 */
export function createTextMeasurer(fontFamily = 'sans-serif', fontFamilyMono = 'monospace'): TextMeasurer {
  const key = `${fontFamily}\n${fontFamilyMono}`
  const cached = measurers.get(key)
  if (cached) return cached
  const context = canvasContext()
  const measurer = context ? createCanvasMeasurer(context, fontFamily, fontFamilyMono) : fallbackMeasurer
  measurers.set(key, measurer)
  return measurer
}

/** Call this when the fonts of a page have changed, so that the next layout measures all texts again. */
export function forgetTextWidths(): void {
  measurers.clear()
}

function canvasContext(): CanvasContext | null {
  try {
    if (host.OffscreenCanvas) return new host.OffscreenCanvas(1, 1).getContext('2d')
    return host.document?.createElement('canvas').getContext('2d') ?? null
  } catch {
    return null
  }
}

const fontSet = () => host.document?.fonts ?? host.fonts

/** Whether the font has been loaded. Widths that were measured while the font was still loading must not be cached. */
function isFontReady(font: string, text: string): boolean {
  try {
    return fontSet()?.check(font, text) !== false
  } catch {
    return true
  }
}

/** Chinese characters are measured one by one. Their text has no spaces at which it could be split, and no kerning. */
const IDEOGRAPH = /[\u3400-\u9fff]/
const MEASURED_PIECES = /[\u3400-\u9fff]|[^\u3400-\u9fff]+/g

interface FontWidths {
  font: string
  widths: Map<string, number>
}

/**
 * Measures and caches single words, which is much faster than measuring complete labels. The widths can be added up,
 * because browsers shape the text between two spaces separately.
 */
function createCanvasMeasurer(context: CanvasContext, family: string, mono: string): TextMeasurer {
  /** The fonts with their measured widths, by font size and then by style flags. */
  const fonts = new Map<number, FontWidths[]>()
  let fontCount = fontSet()?.size
  let currentFont = ''

  const fontOf = (size: number, style: number): FontWidths => {
    const ofSize = fonts.get(size) ?? []
    const cached = ofSize[style]
    if (cached) return cached
    const slant = style & ITALIC_BIT ? 'italic ' : ''
    const weight = style & BOLD_BIT ? 'bold ' : ''
    const font = `${slant}${weight}${effectiveFontSize(size, style)}px ${style & MONOSPACE_BIT ? mono : family}`
    ofSize[style] = { font, widths: new Map() }
    fonts.set(size, ofSize)
    return ofSize[style]
  }

  const widthOfWord = (word: string, ofFont: FontWidths): number => {
    const { font, widths } = ofFont
    const cachedWidth = widths.get(word)
    if (cachedWidth !== undefined) return cachedWidth
    if (word.length > 1 && IDEOGRAPH.test(word))
      return word.match(MEASURED_PIECES)!.reduce((sum, piece) => sum + widthOfWord(piece, ofFont), 0)
    if (font !== currentFont) {
      context.font = font
      currentFont = font
    }
    const { width } = context.measureText(word)
    // Web fonts could still be loading. If the page has none, skip this check, which takes half as long as measuring.
    if (fontCount === 0 || isFontReady(font, word)) {
      if (widths.size >= MAX_CACHED_WIDTHS) widths.clear()
      widths.set(word, width)
    }
    return width
  }

  return {
    width(text, size, style) {
      const newFontCount = fontSet()?.size
      if (newFontCount !== fontCount) {
        fontCount = newFontCount
        fonts.clear()
      }
      const font = fontOf(size, style)
      if (!text.includes(' ')) return widthOfWord(text, font)
      const words = text.split(' ')
      const blanks = (words.length - 1) * widthOfWord(' ', font)
      return words.reduce((sum, word) => sum + widthOfWord(word, font), blanks)
    },
  }
}
