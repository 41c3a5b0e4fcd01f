// Reads the SVG text of a diagram into elements that the phone's SVG view draws as the text means them. That view
// decodes no references, lets attributes win over styles, ignores a corner radius in a style, draws an inner picture
// at the origin, and ends the app at a number that isn't one.

export interface DrawnElement {
  tag: string
  props: Record<string, string | number>
  children: (DrawnElement | string)[]
}

/** By their names in SVG. What isn't here isn't drawn, with everything in it. */
const DRAWN = new Set([
  ...['svg', 'g', 'a', 'defs', 'marker', 'clipPath', 'linearGradient', 'radialGradient', 'stop', 'pattern'],
  ...['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon', 'text', 'tspan', 'use', 'symbol'],
])

const TOKEN = /<(\/?)([A-Za-z][\w:-]*)((?:\s+[\w:-]+="[^"]*")*)\s*(\/?)>|<[!?][^>]*>|([^<]+)/g
const ATTRIBUTE = /([\w:-]+)="([^"]*)"/g
const NOT_A_NUMBER = /NaN|Infinity|undefined/

/** Null for a text that isn't whole or can't be drawn. */
export function drawnElements(svg: string): DrawnElement | null {
  const open: (DrawnElement | null)[] = []
  let root: DrawnElement | null = null
  let end = 0
  for (const found of svg.matchAll(TOKEN)) {
    const [whole, closing, tag, attributes = '', single, text] = found
    if (found.index !== end) return null
    end += whole.length
    const parent = open.at(-1)
    if (text !== undefined) {
      // Blanks between shapes are no text.
      if (parent && (parent.tag === 'text' || parent.tag === 'tspan')) parent.children.push(decoded(text))
    } else if (closing) {
      if (open.length === 0) return null
      open.pop()
    } else if (tag !== undefined) {
      if (root && open.length === 0) return null
      const isHidden = parent === null || !DRAWN.has(tag)
      const element = isHidden ? null : elementOf(tag, attributes, parent)
      if (element) {
        if (hasBrokenNumber(element)) return null
        if (parent) parent.children.push(element)
        else root = element
      }
      if (!single) open.push(element)
    }
  }
  return end === svg.length && open.length === 0 ? root : null
}

function hasBrokenNumber({ props: { id, ...props } }: DrawnElement): boolean {
  return Object.values(props).some(value => typeof value === 'string' && NOT_A_NUMBER.test(value))
}

function decoded(text: string): string {
  if (!text.includes('&')) return text
  return text
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&amp;/g, '&')
}

function elementOf(tag: string, attributes: string, parent: DrawnElement | undefined): DrawnElement {
  const props: DrawnElement['props'] = {}
  let style = ''
  for (const [, name = '', written = ''] of attributes.matchAll(ATTRIBUTE)) {
    const value = decoded(written)
    if (name === 'style') style = value
    else put(props, name, value)
  }
  for (const declaration of style.split(';')) {
    const colon = declaration.indexOf(':')
    if (colon > 0) put(props, declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim())
  }
  if (props.fontSize === 'smaller') props.fontSize = sizeAround(parent) / 1.2
  else if (props.fontSize === undefined && parent?.props.fontSize !== undefined && tag !== 'svg')
    props.fontSize = parent.props.fontSize
  if (tag === 'a') return { tag: 'g', props, children: [] }
  return tag === 'svg' && parent ? innerPicture(props) : { tag, props, children: [] }
}

const ROOT_FONT_SIZE = 16
const sizeAround = (parent: DrawnElement | undefined) => Number(parent?.props.fontSize ?? ROOT_FONT_SIZE)

/** What only browsers and readers of the text make use of. */
const UNUSED = /^(?:class|role|xmlns.*|xml:.*|data-.*|aria-.*|tabindex|rel|pointer-events)$/

function put(props: DrawnElement['props'], name: string, value: string): void {
  if (UNUSED.test(name) || value === '') return
  const key = name.replace(/^xlink:/, '').replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase())
  const pixels = /^(-?(?:\d+\.?\d*|\.\d+))(?:px)?$/.exec(value)
  props[key] = pixels ? Number(pixels[1]) : value
}

/** An icon, say: a group moves and scales it to its place, so that nothing after it is cut off. */
function innerPicture({
  viewBox = '',
  x = 0,
  y = 0,
  width,
  height,
  ...props
}: DrawnElement['props']): DrawnElement {
  const [left = 0, top = 0, w = 0, h = 0] = String(viewBox)
    .split(/[\s,]+/)
    .map(Number)
  const [roomX, roomY] = [Number(width ?? w), Number(height ?? h)]
  const scale = w > 0 && h > 0 ? Math.min(roomX / w, roomY / h) : 1
  const dx = Number(x) + (w > 0 ? (roomX - w * scale) / 2 - left * scale : 0)
  const dy = Number(y) + (h > 0 ? (roomY - h * scale) / 2 - top * scale : 0)
  return { tag: 'g', props: { ...props, transform: `translate(${dx},${dy}) scale(${scale})` }, children: [] }
}
