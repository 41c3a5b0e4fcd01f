// Converts the user's style declarations to SVG attributes, and chooses readable text colors.

import {
  DARK_PAGE_LUMINANCE,
  hasReadableContrast,
  isReadableInLightAndDark,
  isVisibleInLightAndDark,
  parseColor,
  relativeLuminance,
} from '../drawing/colors.ts'
import { escapeXml } from '../drawing/escapeXml.ts'
import { parseAlpha, parseRgba } from '../drawing/parseRgba.ts'
import { assertWithinOutputLimit } from '../drawing/renderContext.ts'
import { BOLD_BIT, ITALIC_BIT, MONOSPACE_BIT } from '../drawing/styleBits.ts'

/** The user's style declarations as SVG attributes. Several elements share them, so never modify them. */
export interface SplitStyle {
  /** Attributes for shapes (`shape`) and for lines (`line`): a space and a `style` attribute, or an empty string. */
  readonly shape: string
  readonly line: string
  /**
   * Attributes for text on the shape (`text`), and for text next to it (`textOutside`), where the page can be light or
   * dark.
   */
  readonly text: string
  readonly textOutside: string
  /**
   * Used for links instead of `line` and `stroke` if the user's color, such as black or white, would be invisible on
   * some pages.
   */
  readonly link?: Pick<SplitStyle, 'line' | 'stroke'>
  /** Color of lines, as the user wrote it. It can contain quotes, so escape it before writing it into an attribute. */
  readonly stroke?: string
  /**
   * Text color that is readable on the group behind the shape. Only set if the user filled that group and its fill is
   * visible through the shape.
   */
  readonly ink?: string
  readonly bold: boolean
  readonly italic: boolean
  readonly fontSize?: number
}

const NO_STYLE: SplitStyle = { shape: '', line: '', text: '', textOutside: '', bold: false, italic: false }

const SHAPE_PROPERTIES = new Set([
  ...['fill', 'fill-opacity', 'stroke', 'stroke-width', 'stroke-dasharray', 'stroke-dashoffset'],
  ...['stroke-linecap', 'stroke-linejoin', 'stroke-opacity', 'opacity', 'rx', 'ry'],
])
const TEXT_PROPERTIES = new Set([
  ...['color', 'font-size', 'font-family', 'font-weight', 'font-style', 'text-decoration'],
  ...['letter-spacing', 'word-spacing', 'opacity'],
])

/** Matches unsafe CSS values: they could load a file, run a script or end the declaration. */
const UNSAFE_VALUE =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a drawing can't contain them
  /(?:url|expression)\s*\(|javascript:|@import|image-set|\/\*|[<>{};\\\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/iu

const COLOR_PROPERTIES = new Set(['fill', 'stroke', 'color'])
/** Matches color functions that `parseRgba` supports. If it can't parse one of these, the color is invalid. */
const PARSEABLE_COLOR_FUNCTION = /^(?:rgb|hsl|hwb|oklab|oklch)/i

/**
 * Whether a color is valid. Invalid colors are ignored, as in CSS. Otherwise, the text color would be chosen for a
 * fill that isn't visible.
 */
function isUsableColor(value: string): boolean {
  if (/^(?:none|transparent)$/i.test(value) || parseRgba(value)) return true
  return value.includes('(') && !PARSEABLE_COLOR_FUNCTION.test(value)
}

/** A color such as "rgba(1,2,3,0.5)" has at most four parts. */
const MAX_COLOR_PARTS = 4

/** Rejoins colors such as "rgb(1,2,3)", which most grammars split at the commas. */
function rejoinColors(declarations: readonly string[]): readonly string[] {
  if (!declarations.some(each => each.includes('(') && !each.includes(')'))) return declarations
  const rejoinedDeclarations: string[] = []
  for (let at = 0; at < declarations.length; at++) {
    let pieces = 1
    const joined = () => declarations.slice(at, at + pieces).join(',')
    const isOpen = () => joined().split('(').length > joined().split(')').length
    while (pieces < MAX_COLOR_PARTS && isOpen()) pieces++
    if (isOpen()) pieces = 1
    rejoinedDeclarations.push(joined())
    at += pieces - 1
  }
  return rejoinedDeclarations
}

/**
 * Returns the last valid value of each property. Unsafe declarations are dropped. So is a text color that was chosen
 * for an earlier fill and is unreadable on the last one.
 */
function parseDeclarations(declarations: readonly string[]): Map<string, string> {
  const values = new Map<string, string>()
  /** The fill that the text color was chosen for: the last one before the color, or else the first one after it. */
  let fillOfColor = ''
  for (const declaration of rejoinColors(declarations)) {
    const colon = declaration.indexOf(':')
    if (colon <= 0) continue
    const property = declaration.slice(0, colon).trim().toLowerCase()
    if (!SHAPE_PROPERTIES.has(property) && !TEXT_PROPERTIES.has(property)) continue
    const value = declaration
      .slice(colon + 1)
      .replace(/!important/gi, '')
      .trim()
    if (!value || UNSAFE_VALUE.test(value) || (COLOR_PROPERTIES.has(property) && !isUsableColor(value)))
      continue
    if (property === 'color') fillOfColor = values.get('fill') ?? ''
    else if (property === 'fill' && values.has('color')) fillOfColor ||= value
    values.set(property, value)
  }
  const [color = '', fill = ''] = [values.get('color'), values.get('fill')]
  // In "fill:#eee,color:#fff,fill:#f39c12", the white text was chosen for the last fill.
  const isColorForEarlierFill = fillOfColor !== '' && hasReadableContrast(color, fillOfColor)
  if (isColorForEarlierFill && !hasReadableContrast(color, fill)) values.delete('color')
  return values
}

/**
 * Keeps only the last valid declaration of each property. Call this once for a long list that many elements share, so
 * that it isn't parsed for each of them.
 */
export function removeOverriddenDeclarations(declarations: readonly string[]): string[] {
  return [...parseDeclarations(declarations)].map(([property, value]) => `${property}:${value}`)
}

const MONOSPACE_FAMILY = /mono|monaco|courier|consolas|menlo|code/i
const MAX_DECLARATIONS = 100

export function compactLongDeclarationList(declarations: readonly string[]): readonly string[] {
  return declarations.length > MAX_DECLARATIONS ? removeOverriddenDeclarations(declarations) : declarations
}

/** Converts declarations such as "fill:red" to SVG attributes. */
export function splitStyle(shapeAndTextDeclarations: readonly string[]): SplitStyle {
  if (shapeAndTextDeclarations.length === 0) return NO_STYLE
  const shape = new Map<string, string>()
  const text = new Map<string, string>()
  for (const [property, value] of parseDeclarations(shapeAndTextDeclarations)) {
    if (SHAPE_PROPERTIES.has(property)) shape.set(property, value)
    if (TEXT_PROPERTIES.has(property)) text.set(property === 'color' ? 'fill' : property, value)
  }
  if (shape.size === 0 && text.size === 0) return NO_STYLE
  const line = [...shape].filter(([property]) => property !== 'fill' && property !== 'fill-opacity')
  const stroke = shape.get('stroke')
  const weight = text.get('font-weight') ?? ''
  const size = /^[\d.]+(?:px)?$/i.test(text.get('font-size') ?? '')
    ? Number.parseFloat(text.get('font-size')!)
    : 0
  const isMeasurable = size > 0 && size <= 200
  // Ignore sizes such as "2em". They can't be measured, so the text might not fit into its box.
  if (!isMeasurable) text.delete('font-size')
  const family = text.get('font-family')
  // Add a generic fallback. Without it, a viewer that lacks the font could choose one with other widths than the
  // measured ones.
  if (family)
    text.set('font-family', `${family},${MONOSPACE_FAMILY.test(family) ? 'monospace' : 'sans-serif'}`)
  const shapeAttr = styleAttribute([...shape])
  const textAttr = styleAttribute([...text])
  const isReadableOutside = isReadableInLightAndDark(text.get('fill') ?? '')
  const textOutside = isReadableOutside
    ? textAttr
    : styleAttribute([...text].filter(([property]) => property !== 'fill'))
  return {
    shape: shapeAttr,
    line: styleAttribute(line),
    text: isFillSolid(shapeAttr) ? textAttr : textOutside,
    textOutside,
    ...(stroke !== undefined && { stroke }),
    ...(!isVisibleInLightAndDark(stroke ?? '') && {
      link: { line: styleAttribute(line.filter(([property]) => property !== 'stroke')) },
    }),
    bold: weight === 'bold' || weight === 'bolder' || Number(weight) >= 600,
    italic: text.get('font-style') === 'italic',
    ...(isMeasurable && { fontSize: size }),
  }
}

/** Returns the style for an element without a fill of its own, such as the name below a picture. */
export function styleWithoutFill(style: SplitStyle): SplitStyle {
  return { ...style, ...style.link, shape: '', text: style.textOutside }
}

/** Returns the style flags that are needed to measure a label in this style. */
export function fontStyleBits({ bold, italic, text }: SplitStyle): number {
  return (
    (bold ? BOLD_BIT : 0) | (italic ? ITALIC_BIT : 0) | (text.includes(',monospace;') ? MONOSPACE_BIT : 0)
  )
}

export type ElementStyleResolver = (
  classDeclarations: readonly string[],
  ownDeclarations: readonly string[],
  cssClasses?: string,
) => SplitStyle

/**
 * Returns a function that caches styles by their two arrays of declarations. Each call also adds the length of the
 * style and classes to the output length and checks the limit, because the phone might run out of memory before a later
 * check.
 */
export function createElementStyleResolver(): ElementStyleResolver {
  let outputLength = 0
  const cache = new Map<readonly string[], Map<readonly string[], SplitStyle>>()
  const none: readonly string[] = []
  return (classDeclarations, ownDeclarations, cssClasses = '') => {
    const elementDeclarations = ownDeclarations.length > 0 ? ownDeclarations : none
    let styles = cache.get(classDeclarations)
    if (!styles) {
      styles = new Map()
      cache.set(classDeclarations, styles)
    }
    let style = styles.get(elementDeclarations)
    if (!style) {
      style = splitStyle([...classDeclarations, ...elementDeclarations])
      styles.set(elementDeclarations, style)
    }
    outputLength += cssClasses.length + Math.max(style.shape.length, style.text.length)
    assertWithinOutputLimit(outputLength)
    return style
  }
}

function styleAttribute(declarations: readonly [string, string][]): string {
  const text = declarations.map(([property, value]) => `${property}:${value};`).join('')
  return text && ` style="${escapeXml(text)}"`
}

/** The background of a text within a group that the user has filled. */
export interface Background {
  fill: string
  /** Readable text color. Undefined if the user chose a color for the text. */
  ink: string | undefined
}

/**
 * Whether the fill is at least half opaque, so that text has to contrast with it. Fills that can't be parsed count as
 * opaque.
 */
export function isFillSolid(shapeStyle: string): boolean {
  if (!hasVisibleFill(shapeStyle)) return false
  const alpha = parseColor(fillColorOf(shapeStyle) ?? '')?.[1] ?? 1
  return !(alpha * opacityProduct(shapeStyle) < 0.5)
}

/** Whether the user chose a fill through which the background is visible, such as "none". */
export const isFillTransparent = (shapeStyle: string) =>
  hasFillDeclaration(shapeStyle) && !isFillSolid(shapeStyle)

const DARK_INK = 'var(--kiva-fg-on-light,#1f1f1f)'
const LIGHT_INK = 'var(--kiva-fg-on-dark,#fff)'
/** Luminance of a fill on which dark and light text are equally readable. */
const INK_THRESHOLD = Math.sqrt(1.05 * (DARK_PAGE_LUMINANCE + 0.05)) - 0.05

const MAX_CACHED_INKS = 1000
const inkCache = new Map<string, string | undefined>()

/** Returns the first fill color in a `style` attribute. */
export const fillColorOf = (style: string) => /[";]fill:([^;"]*)/.exec(style)?.[1]

/**
 * Returns a dark or light color for text on this fill. Returns undefined if the user chose a text color, or if the
 * fill can't be parsed.
 */
export function contrastInk(textBackgroundStyle: string, textStyle = ''): string | undefined {
  if (textBackgroundStyle === '') return undefined
  const key = `${textBackgroundStyle}\0${textStyle}`
  if (inkCache.has(key)) return inkCache.get(key)
  const ink = hasFillDeclaration(textStyle) ? undefined : readableInkOn(textBackgroundStyle)
  if (inkCache.size > MAX_CACHED_INKS) inkCache.clear()
  inkCache.set(key, ink)
  return ink
}

/** Returns a color that contrasts with the text, for shapes behind the text such as the stripes of a table. */
export function fillContrastingWithText(shapeStyle: string, textStyle: string): string | undefined {
  const ink = contrastInk(shapeStyle)
  if (!ink) return undefined
  const [text, fill] = [textStyle, shapeStyle].map(style => parseColor(fillColorOf(style) ?? '')?.[0])
  const isDarkText = text === undefined || fill === undefined ? ink === DARK_INK : text < fill
  return isDarkText ? LIGHT_INK : DARK_INK
}

/** Background colors of pages, as the value from 0 to 1 that red, green and blue share. */
const [LIGHT_PAGE, DARK_PAGE] = [1, 31 / 255]

/**
 * Returns a text color that is readable on this fill. Returns undefined if the fill can't be parsed, or if it's so
 * transparent that the default text color is readable.
 */
function readableInkOn(shapeStyle: string): string | undefined {
  const color = parseRgba(fillColorOf(shapeStyle) ?? '')
  if (!color) return undefined
  const alpha = color[3] * opacityProduct(shapeStyle)
  if (!(alpha >= 0.5)) return undefined
  const [inkOnLightPage, inkOnDarkPage] = [LIGHT_PAGE, DARK_PAGE].map(page => {
    const over = (channel: number) => channel * alpha + page * (1 - alpha)
    const luminance = relativeLuminance(over(color[0]), over(color[1]), over(color[2]))
    return luminance > INK_THRESHOLD ? DARK_INK : LIGHT_INK
  })
  return inkOnLightPage === inkOnDarkPage ? inkOnLightPage : undefined
}

/**
 * Returns the fill behind a text, and a readable color for the text. Returns undefined if the fill can't be parsed.
 */
export function textBackgroundOf(shapeStyle: string, textStyle = ''): Background | undefined {
  const ink = contrastInk(shapeStyle)
  const fill = fillColorOf(shapeStyle)?.trim()
  return ink && fill ? { fill, ink: hasFillDeclaration(textStyle) ? undefined : ink } : undefined
}

/**
 * Returns a `fill` attribute with the first available text color: for the shape's own fill, for the group behind the
 * shape, or `fallbackTextColor`.
 */
export function inkFillAttr(shapeAndTextStyle: SplitStyle, fallbackTextColor?: string): string {
  const chosen =
    contrastInk(shapeAndTextStyle.shape, shapeAndTextStyle.text) ?? shapeAndTextStyle.ink ?? fallbackTextColor
  return chosen ? ` fill="${chosen}"` : ''
}

/** Makes pale lines visible on a fill that the user chose, by drawing them in the text color. */
export const faintStrokeAttrs = (textColor: string | undefined) =>
  textColor ? ` stroke="${textColor}" stroke-opacity="0.5"` : ''

/** Attributes for the lines within a shape. */
export function innerLineStrokeAttrs({ shape, stroke, ink }: SplitStyle): string {
  return (stroke === undefined && faintStrokeAttrs(contrastInk(shape) ?? ink)) || ' stroke="var(--_b)"'
}

/** Multiplies the values of `opacity` and `fill-opacity`. */
export function opacityProduct(cssDeclarations: string): number {
  let product = 1
  for (const [, value = ''] of cssDeclarations.matchAll(/[";](?:fill-)?opacity:([^;"]*)/g))
    product *= parseAlpha(value.trim())
  return product
}

export function hasFillDeclaration(shapeStyle: string): boolean {
  return shapeStyle !== '' && /[";]fill:/.test(shapeStyle)
}

export function hasVisibleFill(shapeStyle: string): boolean {
  const fill = fillColorOf(shapeStyle)?.trim().toLowerCase()
  if (!fill || fill === 'none' || fill === 'transparent') return false
  const opacity = opacityProduct(shapeStyle)
  return (parseColor(fill)?.[1] ?? 1) * (Number.isNaN(opacity) ? 1 : opacity) > 0
}
