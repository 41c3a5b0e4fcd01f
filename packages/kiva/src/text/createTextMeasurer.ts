// Measures text with the host's canvas, or with built-in widths where there is none.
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

/** What a page has and a phone lacks. */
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

/** One for each pair of families, kept until `forgetTextWidths`. */
export function createTextMeasurer(fontFamily = 'sans-serif', fontFamilyMono = 'monospace'): TextMeasurer {
  const key = `${fontFamily}\n${fontFamilyMono}`
  const known = measurers.get(key)
  if (known) return known
  const context = canvasContext()
  const measurer = context ? createCanvasMeasurer(context, fontFamily, fontFamilyMono) : fallbackMeasurer
  measurers.set(key, measurer)
  return measurer
}

/** For a page whose fonts have changed: the next layout measures afresh. */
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

/** A width measured while a font is still on its way must not be kept. */
function isFontReady(font: string, text: string): boolean {
  try {
    return fontSet()?.check(font, text) !== false
  } catch {
    return true
  }
}

/** Chinese has no blanks, and its characters never move closer to each other. */
const IDEOGRAPH = /[\u3400-\u9fff]/
const MEASURED_PIECES = /[\u3400-\u9fff]|[^\u3400-\u9fff]+/g

interface FontWidths {
  font: string
  widths: Map<string, number>
}

/**
 * Measures word by word: a browser shapes letters no further than a blank, and diagrams say the same words again and
 * again. Shaping whole labels took longer than all else about a drawing.
 */
function createCanvasMeasurer(context: CanvasContext, family: string, mono: string): TextMeasurer {
  /** By size, then by style. */
  const fonts = new Map<number, FontWidths[]>()
  let fontCount = fontSet()?.size
  let currentFont = ''

  const fontOf = (size: number, style: number): FontWidths => {
    const ofSize = fonts.get(size) ?? []
    const known = ofSize[style]
    if (known) return known
    const slant = style & ITALIC_BIT ? 'italic ' : ''
    const weight = style & BOLD_BIT ? 'bold ' : ''
    const font = `${slant}${weight}${effectiveFontSize(size, style)}px ${style & MONOSPACE_BIT ? mono : family}`
    ofSize[style] = { font, widths: new Map() }
    fonts.set(size, ofSize)
    return ofSize[style]
  }

  const widthOfWord = (word: string, ofFont: FontWidths): number => {
    const { font, widths } = ofFont
    const known = widths.get(word)
    if (known !== undefined) return known
    if (word.length > 1 && IDEOGRAPH.test(word))
      return word.match(MEASURED_PIECES)!.reduce((sum, piece) => sum + widthOfWord(piece, ofFont), 0)
    if (font !== currentFont) {
      context.font = font
      currentFont = font
    }
    const { width } = context.measureText(word)
    // Asking takes half as long as measuring, and without web fonts the answer is known.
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
