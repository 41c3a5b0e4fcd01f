// Parses the SVG text of a diagram for the phone's SVG component, and works around its limitations: the component
// doesn't decode entities, prefers attributes to styles, ignores a corner radius in a style, and draws nested SVGs at
// the origin. It crashes the app on invalid numbers and unknown keywords.
import { toReactNativeColor } from 'kiva/colors'
import { MONO_FONT } from '@/ui/text/fonts'

export interface SvgNode {
  tag: string
  props: Record<string, string | number>
  children: (SvgNode | string)[]
}

/** SVG elements that are rendered. Other elements are left out, with everything inside them. */
const SUPPORTED_TAGS = new Set([
  ...['svg', 'g', 'a', 'defs', 'marker', 'clipPath', 'linearGradient', 'radialGradient', 'stop', 'pattern'],
  ...['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon', 'text', 'tspan', 'use', 'symbol'],
])

const INVALID_NUMBERS = ['NaN', 'Infinity', 'undefined']
const containsInvalidNumber = (text: string) => INVALID_NUMBERS.some(broken => text.includes(broken))
const hasInvalidNumber = ([name, value]: [name: string, value: string]) =>
  name !== 'id' && propName(name) !== '' && !value.startsWith('url(') && containsInvalidNumber(value)

/**
 * Returns null if the text is incomplete or can't be rendered. Doesn't use regular expressions for the complete text,
 * because they are too slow in the phone's JavaScript engine.
 */
export function parseSvg(svg: string): SvgNode | null {
  // Most diagrams contain no word such as "NaN", so their attributes don't need to be checked.
  const mayHaveInvalidNumbers = containsInvalidNumber(svg)
  /** Null for elements that are left out. The last node is the parent of the next one. */
  const openNodes: (SvgNode | null)[] = []
  let root: SvgNode | null = null
  let at = 0
  while (at < svg.length) {
    const parent = openNodes.at(-1)
    const start = svg.indexOf('<', at)
    if (start !== at) {
      const end = start < 0 ? svg.length : start
      // Keep text only inside text elements. Everywhere else, it is white space between shapes.
      if (parent && (parent.tag === 'text' || parent.tag === 'tspan'))
        parent.children.push(keepSpaces(decodeXmlEntities(svg.slice(at, end))))
      at = end
      continue
    }
    if (svg[at + 1] === '/') {
      if (openNodes.length === 0) return null
      openNodes.pop()
      at = svg.indexOf('>', at) + 1
      if (at === 0) return null
      continue
    }
    if (root && openNodes.length === 0) return null
    const tag = parseOpeningTag(svg, at)
    if (!tag) return null
    at = tag.end
    const isSkipped = parent === null || !SUPPORTED_TAGS.has(tag.name)
    const element = isSkipped ? null : createNode(tag, parent)
    if (element) {
      if (mayHaveInvalidNumbers && tag.attributes.some(hasInvalidNumber)) return null
      if (parent) parent.children.push(element)
      else root = element
    }
    if (!tag.isSelfClosing) openNodes.push(element)
  }
  return openNodes.length === 0 ? root : null
}

interface OpeningTag {
  name: string
  attributes: [name: string, value: string][]
  isSelfClosing: boolean
  /** Index after the tag. */
  end: number
}

const TAG_NAME = /[A-Za-z][\w:-]*/y

/**
 * Parses the opening tag that begins at `start`. Returns undefined if the tag isn't in the format that the diagram
 * renderer writes.
 */
function parseOpeningTag(svg: string, start: number): OpeningTag | undefined {
  TAG_NAME.lastIndex = start + 1
  const name = TAG_NAME.exec(svg)?.[0]
  if (name === undefined) return undefined
  const attributes: OpeningTag['attributes'] = []
  let at = start + 1 + name.length
  while (svg[at] === ' ') {
    const equals = svg.indexOf('="', at)
    const close = equals < 0 ? -1 : svg.indexOf('"', equals + 2)
    if (close < 0) return undefined
    attributes.push([svg.slice(at + 1, equals), decodeXmlEntities(svg.slice(equals + 2, close))])
    at = close + 1
  }
  const isSelfClosing = svg[at] === '/'
  const end = isSelfClosing ? at + 2 : at + 1
  return svg[end - 1] === '>' ? { name, attributes, isSelfClosing, end } : undefined
}

function decodeXmlEntities(text: string): string {
  if (!text.includes('&')) return text
  return text
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&amp;/g, '&')
}

/** Uses non-breaking spaces, because browsers would merge neighboring spaces and drop those at either end. */
function keepSpaces(text: string): string {
  return text.replace(/^ | (?= )| $/g, '\u00a0')
}

function createNode({ name: tag, attributes }: OpeningTag, parent: SvgNode | undefined): SvgNode {
  const props: SvgNode['props'] = {}
  let style = ''
  for (const [name, value] of attributes) {
    if (name === 'style') style = value
    else setProp(props, name, value)
  }
  for (const declaration of style ? style.split(';') : []) {
    const colon = declaration.indexOf(':')
    if (colon > 0) setProp(props, declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim())
  }
  if (props.fontSize === 'smaller') props.fontSize = inheritedFontSize(parent) / 1.2
  else if (props.fontSize === undefined && parent?.props.fontSize !== undefined && tag !== 'svg')
    props.fontSize = parent.props.fontSize
  if (tag === 'a') return { tag: 'g', props, children: [] }
  return tag === 'svg' && parent ? nestedSvgToGroup(props) : { tag, props, children: [] }
}

const ROOT_FONT_SIZE = 16
const inheritedFontSize = (parent: SvgNode | undefined) => Number(parent?.props.fontSize ?? ROOT_FONT_SIZE)

/** Attributes that don't change the picture. Only browsers and screen readers use them. */
const IGNORED_ATTRIBUTES = /^(?:class|role|xmlns.*|xml:.*|data-.*|aria-.*|tabindex|rel|pointer-events)$/

/**
 * React prop names by the names of SVG attributes and styles: `"stroke-width"` → `"strokeWidth"`. Empty for attributes
 * that are ignored.
 */
const propNameCache = new Map<string, string>()

function propName(name: string): string {
  const cached = propNameCache.get(name)
  if (cached !== undefined) return cached
  const camelCase = name
    .replace(/^xlink:/, '')
    .replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase())
  const prop = IGNORED_ATTRIBUTES.test(name) ? '' : camelCase
  propNameCache.set(name, prop)
  return prop
}

const LENGTH = '-?(?:\\d+\\.?\\d*|\\.\\d+)(?:px|em|pt|pc|mm|cm|in|%)?'
const LENGTH_VALUE = new RegExp(`^${LENGTH}$`)

/**
 * Valid values of props that users can set in styles. Android crashes on any other value, as in "stroke-width:thick".
 */
const SUPPORTED_VALUES = new Map([
  ['strokeWidth', LENGTH_VALUE],
  ['strokeDasharray', new RegExp(`^(?:none|${LENGTH}(?:(?:\\s*,\\s*|\\s+)${LENGTH})*)$`)],
  ['rx', LENGTH_VALUE],
  ['ry', LENGTH_VALUE],
  ['fontSize', new RegExp(`^(?:smaller|${LENGTH})$`)],
  ['letterSpacing', LENGTH_VALUE],
  ['wordSpacing', LENGTH_VALUE],
  ['fontWeight', /^(?:normal|bold|bolder|lighter)$/],
  ['fontStyle', /^(?:normal|italic|oblique)$/],
  ['textDecoration', /^(?:none|underline|overline|line-through)$/],
])

const COLOR_PROPS = new Set(['fill', 'stroke', 'stopColor'])
/** Values that are allowed instead of a color. */
const NON_COLOR_PAINT = /^(?:none$|url\(|context-)/
const MAX_CACHED_COLORS = 1000
const colorCache = new Map<string, string | undefined>()

/** Returns undefined for colors that the phone doesn't support, or that a browser would draw in black. */
function supportedColor(value: string): string | undefined {
  if (colorCache.has(value)) return colorCache.get(value)
  const color = NON_COLOR_PAINT.test(value) ? value : toReactNativeColor(value)
  if (colorCache.size > MAX_CACHED_COLORS) colorCache.clear()
  colorCache.set(value, color)
  return color
}

function setProp(props: SvgNode['props'], name: string, value: string): void {
  const prop = propName(name)
  if (prop === '' || value === '') return
  if (COLOR_PROPS.has(prop)) {
    const color = supportedColor(value)
    if (color !== undefined) props[prop] = color
    return
  }
  const pixels = value < ':' ? /^(-?(?:\d+\.?\d*|\.\d+))(?:px)?$/.exec(value) : null
  if (pixels) props[prop] = Number(pixels[1])
  else if (value.endsWith('monospace')) props[prop] = MONO_FONT
  else if (SUPPORTED_VALUES.get(prop)?.test(value) !== false) props[prop] = value
}

/**
 * Converts a nested SVG, such as an icon, to a group with the same position and size. With a nested SVG, the elements
 * after it would be cut off.
 */
function nestedSvgToGroup({
  viewBox = '',
  x = 0,
  y = 0,
  width,
  height,
  ...props
}: SvgNode['props']): SvgNode {
  const [left = 0, top = 0, w = 0, h = 0] = String(viewBox)
    .split(/[\s,]+/)
    .map(Number)
  const [targetWidth, targetHeight] = [Number(width ?? w), Number(height ?? h)]
  const scale = w > 0 && h > 0 ? Math.min(targetWidth / w, targetHeight / h) : 1
  const dx = Number(x) + (w > 0 ? (targetWidth - w * scale) / 2 - left * scale : 0)
  const dy = Number(y) + (h > 0 ? (targetHeight - h * scale) / 2 - top * scale : 0)
  return { tag: 'g', props: { ...props, transform: `translate(${dx},${dy}) scale(${scale})` }, children: [] }
}
