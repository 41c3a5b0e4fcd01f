// What a user's style declarations become, and which ink stays readable on them.

import {
  DARK_PAGE_LUMINANCE,
  isReadableInLightAndDark,
  isVisibleInLightAndDark,
  parseColor,
  relativeLuminance,
} from '../drawing/colors.ts'
import { escapeXml } from '../drawing/escape.ts'
import { parseAlpha, parseRgba } from '../drawing/parseRgba.ts'
import { assertWithinOutputLimit } from '../drawing/renderContext.ts'
import { BOLD_BIT, ITALIC_BIT, MONOSPACE_BIT } from '../drawing/styleBits.ts'

/** Shared and cached, so nobody may change one. */
export interface SplitStyle {
  /** Attribute text for filled shapes, for lines and for labels: empty, or a space and a `style` attribute. */
  readonly shape: string
  readonly line: string
  /** For text on the fill, and for text beside it, where the page may be light or dark. */
  readonly text: string
  readonly beside: string
  /** For links in black or white: they take the ink of what they stand on, or they would be lost in the dark or the light. */
  readonly link?: Pick<SplitStyle, 'line' | 'stroke'>
  /** As the user wrote it. It may hold a quote: escape it wherever it becomes an attribute of its own. */
  readonly stroke?: string
  /** Where a group of the user's colour shows behind it: what can be read there. */
  readonly ink?: string
  readonly bold: boolean
  readonly italic: boolean
  readonly fontSize?: number
}

const NO_STYLE: SplitStyle = { shape: '', line: '', text: '', beside: '', bold: false, italic: false }

const SHAPE_PROPERTIES = new Set([
  ...['fill', 'fill-opacity', 'stroke', 'stroke-width', 'stroke-dasharray', 'stroke-dashoffset'],
  ...['stroke-linecap', 'stroke-linejoin', 'stroke-opacity', 'opacity', 'rx', 'ry'],
])
const TEXT_PROPERTIES = new Set([
  ...['color', 'font-size', 'font-family', 'font-weight', 'font-style', 'text-decoration'],
  ...['letter-spacing', 'word-spacing', 'opacity'],
])

/** Whatever loads something, runs something or could end the declaration. */
const UNSAFE_VALUE =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a drawing can't hold them
  /(?:url|expression)\s*\(|javascript:|@import|image-set|\/\*|[<>{};\\\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/iu

const COLOR_PROPERTIES = new Set(['fill', 'stroke', 'color'])
/** Those that can be told are colours, or nothing at all. */
const PARSEABLE_COLOR_FUNCTION = /^(?:rgb|hsl|hwb|oklab|oklch)/i

/**
 * As in CSS, what isn't a colour changes nothing, or a text would take its ink from a fill that nobody sees. Nor does
 * the colour of the text, which would hide it.
 */
function isUsableColor(value: string): boolean {
  if (/^(?:none|transparent)$/i.test(value) || parseRgba(value)) return true
  return value.includes('(') && !PARSEABLE_COLOR_FUNCTION.test(value)
}

/** A colour has no more of them. */
const MAX_COLOR_PARTS = 4

/** Most grammars cut a list of declarations at its commas, and "rgb(1,2,3)" with it. */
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

/** Later ones win; unsafe ones are dropped. */
function parseDeclarations(declarations: readonly string[]): Map<string, string> {
  const values = new Map<string, string>()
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
    values.set(property, value)
  }
  return values
}

/** The same style in as few declarations as it has properties. A long list that many elements share is read once. */
export function removeOverriddenDeclarations(declarations: readonly string[]): string[] {
  return [...parseDeclarations(declarations)].map(([property, value]) => `${property}:${value}`)
}

const MONOSPACE_FAMILY = /mono|monaco|courier|consolas|menlo|code/i
const MAX_DECLARATIONS = 100

/** A list that is longer than anyone needs, as `removeOverriddenDeclarations` gives it. */
export function compactLongDeclarationList(declarations: readonly string[]): readonly string[] {
  return declarations.length > MAX_DECLARATIONS ? removeOverriddenDeclarations(declarations) : declarations
}

/** Each declaration is "property:value". */
export function splitStyle(declarations: readonly string[]): SplitStyle {
  if (declarations.length === 0) return NO_STYLE
  const shape = new Map<string, string>()
  const text = new Map<string, string>()
  for (const [property, value] of parseDeclarations(declarations)) {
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
  const isMeasured = size > 0 && size <= 200
  // Letters of a size that nobody knows, as "2em", would stand out of their box.
  if (!isMeasured) text.delete('font-size')
  const family = text.get('font-family')
  // Where a view lacks that font, it would choose letters that were not measured.
  if (family)
    text.set('font-family', `${family},${MONOSPACE_FAMILY.test(family) ? 'monospace' : 'sans-serif'}`)
  const fill = styleAttribute([...shape])
  const textAttr = styleAttribute([...text])
  const isSafe = isReadableInLightAndDark(text.get('fill') ?? '')
  const beside = isSafe ? textAttr : styleAttribute([...text].filter(([property]) => property !== 'fill'))
  return {
    shape: fill,
    line: styleAttribute(line),
    text: isFillSolid(fill) ? textAttr : beside,
    beside,
    ...(stroke !== undefined && { stroke }),
    ...(!isVisibleInLightAndDark(stroke ?? '') && {
      link: { line: styleAttribute(line.filter(([property]) => property !== 'stroke')) },
    }),
    bold: weight === 'bold' || weight === 'bolder' || Number(weight) >= 600,
    italic: text.get('font-style') === 'italic',
    ...(isMeasured && { fontSize: size }),
  }
}

/** Of what has no fill, such as the name below a picture: the page or a group is behind it. */
export function styleWithoutFill(style: SplitStyle): SplitStyle {
  return { ...style, ...style.link, shape: '', text: style.beside }
}

/** What a label has to be measured in. */
export function fontStyleBits({ bold, italic, text }: SplitStyle): number {
  return (
    (bold ? BOLD_BIT : 0) | (italic ? ITALIC_BIT : 0) | (text.includes(',monospace;') ? MONOSPACE_BIT : 0)
  )
}

export type StyleResolver = (
  classDeclarations: readonly string[],
  ownDeclarations: readonly string[],
  cssClasses?: string,
) => SplitStyle

/**
 * Elements that share both lists share their style. Each writes it again, and its classes: what that comes to is
 * refused here, because a layout and millions of letters later a phone's memory would be full.
 */
export function createStyleResolver(): StyleResolver {
  let outputLength = 0
  const cache = new Map<readonly string[], Map<readonly string[], SplitStyle>>()
  const none: readonly string[] = []
  return (classDeclarations, declared, cssClasses = '') => {
    const own = declared.length > 0 ? declared : none
    let styles = cache.get(classDeclarations)
    if (!styles) {
      styles = new Map()
      cache.set(classDeclarations, styles)
    }
    let style = styles.get(own)
    if (!style) {
      style = splitStyle([...classDeclarations, ...own])
      styles.set(own, style)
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

/** What a text stands on in a group that the user filled. */
export interface Background {
  fill: string
  /** Nothing when the text has a colour of its own. */
  ink: string | undefined
}

/** Whether a text stands on the fill rather than on what shines through it. One that can't be read counts as solid. */
export function isFillSolid(shapeStyle: string): boolean {
  if (!hasVisibleFill(shapeStyle)) return false
  const alpha = parseColor(fillColorOf(shapeStyle) ?? '')?.[1] ?? 1
  return !(alpha * opacityProduct(shapeStyle) < 0.5)
}

/** Whether a fill of the user's, as "none" is one, lets see what lies behind. */
export const isFillTransparent = (shapeStyle: string) =>
  hasFillDeclaration(shapeStyle) && !isFillSolid(shapeStyle)

const DARK_INK = 'var(--kiva-fg-on-light,#1f1f1f)'
const LIGHT_INK = 'var(--kiva-fg-on-dark,#fff)'
/** On a fill of this luminance both inks are as easy to read. */
const INK_THRESHOLD = Math.sqrt(1.05 * (DARK_PAGE_LUMINANCE + 0.05)) - 0.05

const MAX_CACHED_INKS = 1000
const inkCache = new Map<string, string | undefined>()

/** The value of the first fill declaration in a style attribute. */
export const fillColorOf = (style: string) => /[";]fill:([^;"]*)/.exec(style)?.[1]

/** A dark or a light ink for text on this fill. Nothing when the user chose one or the fill can't be read. */
export function contrastInk(shapeStyle: string, textStyle = ''): string | undefined {
  if (shapeStyle === '') return undefined
  const key = `${shapeStyle}\0${textStyle}`
  if (inkCache.has(key)) return inkCache.get(key)
  const ink = hasFillDeclaration(textStyle) ? undefined : readableInkOn(shapeStyle)
  if (inkCache.size > MAX_CACHED_INKS) inkCache.clear()
  inkCache.set(key, ink)
  return ink
}

/** For what lies between a text and this fill, so that the text is easier to read. */
export function textHaloColor(shapeStyle: string, textStyle: string): string | undefined {
  const ink = contrastInk(shapeStyle)
  if (!ink) return undefined
  const [text, fill] = [textStyle, shapeStyle].map(style => parseColor(fillColorOf(style) ?? '')?.[0])
  const isDarkText = text === undefined || fill === undefined ? ink === DARK_INK : text < fill
  return isDarkText ? LIGHT_INK : DARK_INK
}

const [LIGHT_PAGE, DARK_PAGE] = [1, 31 / 255]

/** Nothing where it depends on the page that shines through: the page's own ink suits both. */
function readableInkOn(shapeStyle: string): string | undefined {
  const color = parseRgba(fillColorOf(shapeStyle) ?? '')
  if (!color) return undefined
  const alpha = color[3] * opacityProduct(shapeStyle)
  if (!(alpha >= 0.5)) return undefined
  const [ink, inDark] = [LIGHT_PAGE, DARK_PAGE].map(page => {
    const over = (channel: number) => channel * alpha + page * (1 - alpha)
    const luminance = relativeLuminance(over(color[0]), over(color[1]), over(color[2]))
    return luminance > INK_THRESHOLD ? DARK_INK : LIGHT_INK
  })
  return ink === inDark ? ink : undefined
}

/** Nothing unless the fill can be told, for then nobody knows which ink can be read on it. */
export function backgroundForText(shapeStyle: string, textStyle = ''): Background | undefined {
  const ink = contrastInk(shapeStyle)
  const fill = fillColorOf(shapeStyle)?.trim()
  return ink && fill ? { fill, ink: hasFillDeclaration(textStyle) ? undefined : ink } : undefined
}

/** A fill attribute with the ink for text on this style or what shows behind it, or else `ink`. */
export function inkFillAttr(style: SplitStyle, fallbackTextColor?: string): string {
  const chosen = contrastInk(style.shape, style.text) ?? style.ink ?? fallbackTextColor
  return chosen ? ` fill="${chosen}"` : ''
}

/** For lines that are pale on the page, and would be lost on a colour of the user's. */
export const faintStrokeAttrs = (textColor: string | undefined) =>
  textColor ? ` stroke="${textColor}" stroke-opacity="0.5"` : ''

/** Of the lines within a shape. */
export function innerLineStrokeAttrs({ shape, stroke, ink }: SplitStyle): string {
  return (stroke === undefined && faintStrokeAttrs(contrastInk(shape) ?? ink)) || ' stroke="var(--_b)"'
}

export function opacityProduct(shapeStyle: string): number {
  let product = 1
  for (const [, value = ''] of shapeStyle.matchAll(/[";](?:fill-)?opacity:([^;"]*)/g))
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
