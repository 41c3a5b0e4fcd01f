// Colours that diagrams name, and those the drawing brings itself.

export const SERIES_COLORS = [
  '#4c78a8',
  '#f58518',
  '#54a24b',
  '#e45756',
  '#72b7b2',
  '#eeca3b',
  '#b279a2',
  '#9d755d',
]
export const SERIES_SLOTS = SERIES_COLORS.length

/** Each is joined to one piece: drawings hold them many times. */
const SERIES_VALUES = SERIES_COLORS.map((color, index) =>
  ['var(--kiva-series-', index + 1, ',', color, ')'].join(''),
)

/** The place of a slot in a list of eight. */
export function slotIndex(slot: number): number {
  return ((slot % SERIES_SLOTS) + SERIES_SLOTS) % SERIES_SLOTS
}

/** The colour of a slot, as a variable that the page may set. Slots repeat after eight. */
export function seriesColor(slot: number): string {
  return SERIES_VALUES[slotIndex(slot)]!
}

const words = (list: string) => list.trim().split(/\s+/)

/** Those on which white is easier to read than black. */
const DARK_NAMES = words(`
  black blue blueviolet brown crimson darkblue darkcyan darkgreen darkmagenta darkolivegreen darkorchid darkred
  darkslateblue darkslategray darkviolet dimgray firebrick forestgreen green indigo maroon mediumblue
  mediumslateblue mediumvioletred midnightblue navy olive purple rebeccapurple royalblue saddlebrown seagreen
  sienna slateblue steelblue teal
`)

const LIGHT_NAMES = words(`
  aliceblue antiquewhite aqua aquamarine azure beige bisque blanchedalmond burlywood cadetblue chartreuse
  chocolate coral cornflowerblue cornsilk cyan darkgoldenrod darkgray darkkhaki darkorange darksalmon
  darkseagreen darkturquoise deeppink deepskyblue dodgerblue floralwhite fuchsia gainsboro ghostwhite gold
  goldenrod gray greenyellow honeydew hotpink indianred ivory khaki lavender lavenderblush lawngreen
  lemonchiffon lightblue lightcoral lightcyan lightgoldenrodyellow lightgray lightgreen lightpink lightsalmon
  lightseagreen lightskyblue lightslategray lightsteelblue lightyellow lime limegreen linen magenta
  mediumaquamarine mediumorchid mediumpurple mediumseagreen mediumspringgreen mediumturquoise mintcream
  mistyrose moccasin navajowhite oldlace olivedrab orange orangered orchid palegoldenrod palegreen
  paleturquoise palevioletred papayawhip peachpuff peru pink plum powderblue red rosybrown salmon sandybrown
  seashell silver skyblue slategray snow springgreen tan thistle tomato turquoise violet wheat white whitesmoke
  yellow yellowgreen
`)

/** Those of both lists that can be read on any page. */
const MIDDLE_NAMES = new Set(
  words(`
    blueviolet cadetblue chocolate cornflowerblue crimson darkcyan darkgoldenrod darkolivegreen darkorchid darkviolet
    deeppink dimgray dodgerblue forestgreen fuchsia gray green hotpink indianred lightcoral lightseagreen
    lightslategray magenta mediumorchid mediumpurple mediumseagreen mediumslateblue mediumvioletred olive olivedrab
    orangered orchid palevioletred peru red rosybrown royalblue salmon seagreen sienna slateblue slategray steelblue
    teal tomato
  `),
)

const luminanceOfNames = new Map<string, 0 | 1>([
  ...DARK_NAMES.map(name => [name, 0] as const),
  ...LIGHT_NAMES.map(name => [name, 1] as const),
])

const HEX = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/

function luminanceOfName(lowered: string): 0 | 1 | undefined {
  return luminanceOfNames.get(lowered.replace('grey', 'gray'))
}

/** A hex colour, a named one, "transparent" or "currentcolor". */
export function isColorKeyword(text: string): boolean {
  const color = text.trim().toLowerCase()
  return (
    HEX.test(color) ||
    luminanceOfName(color) !== undefined ||
    color === 'transparent' ||
    color === 'currentcolor'
  )
}

interface Quantity {
  amount: number
  /** Empty, "%", "deg", "grad", "rad" or "turn". */
  unit: string
}

const UNREADABLE: Quantity = { amount: Number.NaN, unit: '' }

function quantityOf(text: string): Quantity {
  const [, amount, unit] =
    /^([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)(%|deg|grad|rad|turn)?$/i.exec(text) ?? []
  return amount === undefined ? UNREADABLE : { amount: Number(amount), unit: (unit ?? '').toLowerCase() }
}

const within01 = (value: number) => Math.min(1, Math.max(0, value))

/** A part of one, written as a percentage or as a number of which `whole` make one. */
function fraction(text: string, whole: number): number {
  const { amount, unit } = quantityOf(text)
  if (unit !== '' && unit !== '%') return Number.NaN
  return within01(amount / (unit === '%' ? 100 : whole))
}

/** From 0 to 1, or NaN. */
export function parseAlpha(text: string): number {
  return fraction(text, 1)
}

const DEGREES = new Map([
  ['', 1],
  ['deg', 1],
  ['grad', 0.9],
  ['rad', 180 / Math.PI],
  ['turn', 360],
])

function hueOf(text: string): number {
  const { amount, unit } = quantityOf(text)
  const degrees = amount * (DEGREES.get(unit) ?? Number.NaN)
  return ((degrees % 360) + 360) % 360
}

/** Relative luminance and alpha, each from 0 to 1. Nothing for a text that isn't a colour. */
export function parseColor(text: string): [luminance: number, alpha: number] | undefined {
  const color = text.trim().toLowerCase()
  const named = luminanceOfName(color)
  if (named !== undefined) return [named, 1]
  const read = color.startsWith('#') ? hexColor(color) : functionColor(color)
  if (!read) return undefined
  const [red, green, blue, alpha] = read
  const luminance = relativeLuminance(red, green, blue)
  return Number.isNaN(luminance + alpha) ? undefined : [luminance, alpha]
}

/** As views know it that don't know all of CSS. Nothing for what isn't a colour, or that only a page can tell. */
export function plainColor(text: string): string | undefined {
  const color = text.trim().toLowerCase()
  if (color !== 'currentcolor' && isColorKeyword(color)) return color
  const [red, green, blue, alpha] = functionColor(color) ?? []
  const channels = [red, green, blue].map(channel => Math.round(channel! * 255))
  return Number.isNaN(channels[0]! + channels[1]! + channels[2]! + alpha!)
    ? undefined
    : `rgba(${channels.join()},${alpha})`
}

/** Of a page in the dark, and of dark ink. */
export const DARKEST = relativeLuminance(31 / 255, 31 / 255, 31 / 255)
/** The least contrast of a text with its page. */
const READABLE = 2.5

/** Whether text in this colour can be read on a white page and on an almost black one, as far as one can tell. */
export function isReadableAnywhere(color: string): boolean {
  const name = color.trim().toLowerCase().replace('grey', 'gray')
  const [luminance] = parseColor(name) ?? []
  if (luminance === undefined || MIDDLE_NAMES.has(name)) return true
  return 1.05 / (luminance + 0.05) >= READABLE && (luminance + 0.05) / (DARKEST + 0.05) >= READABLE
}

type Channels = readonly [red: number, green: number, blue: number, alpha: number]

function hexColor(color: string): Channels | undefined {
  if (!HEX.test(color)) return undefined
  const digits = color.length < 6 ? color.slice(1).replace(/./g, '$&$&') : color.slice(1)
  const pair = (index: number) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16) / 255
  return [pair(0), pair(1), pair(2), digits.length === 8 ? pair(3) : 1]
}

function functionColor(color: string): Channels | undefined {
  const [, name, written] = /^(rgb|hsl)a?\(([^()]*)\)$/.exec(color) ?? []
  if (name === undefined || written === undefined) return undefined
  const parts = written.includes(',') ? legacyParts(written, name) : modernParts(written)
  if (!parts) return undefined
  const [first, second, third, last] = parts
  const alpha = last === undefined ? 1 : parseAlpha(last)
  if (name === 'rgb') return [fraction(first, 255), fraction(second, 255), fraction(third, 255), alpha]
  return [...hslToRgb(hueOf(first), fraction(second, 100), fraction(third, 100)), alpha]
}

type Parts = readonly [string, string, string, string?]

const asParts = (list: readonly string[]): Parts | undefined =>
  list.length === 3 || list.length === 4 ? (list as unknown as Parts) : undefined

function legacyParts(written: string, name: string): Parts | undefined {
  const parts = asParts(written.split(',').map(part => part.trim()))
  if (!parts) return undefined
  const percentages = parts.slice(0, 3).filter(part => part!.endsWith('%')).length
  if (name === 'rgb') return percentages === 0 || percentages === 3 ? parts : undefined
  return parts[1].endsWith('%') && parts[2].endsWith('%') ? parts : undefined
}

function modernParts(written: string): Parts | undefined {
  const [channels = '', alpha, more] = written.split('/')
  const three = channels.trim().split(/\s+/)
  if (more !== undefined || three.length !== 3) return undefined
  const all = alpha === undefined ? three : [...three, alpha.trim()]
  return asParts(all.map(part => (part === 'none' ? '0' : part)))
}

function hslToRgb(hue: number, saturation: number, lightness: number): [number, number, number] {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const k = (offset + hue / 30) % 12
    return lightness - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1))
  }
  return [channel(0), channel(8), channel(4)]
}

/** Of an sRGB colour whose channels run from 0 to 1. */
export function relativeLuminance(red: number, green: number, blue: number): number {
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

function linear(channel: number): number {
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
}

const COLOR_FUNCTIONS = new Set(
  words('rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix light-dark var'),
)

/** The colour, trimmed, when it is safe to write into a style. */
export function sanitizeCssColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const color = value.trim()
  if (!/^[\w\s#%.,+\-/()]{1,200}$/.test(color)) return undefined
  if (!/[()]/.test(color)) return isColorKeyword(color) ? color : undefined
  return hasSafeCalls(color) ? color : undefined
}

/** No function that loads something, and no variable that isn't the drawing's own. */
function hasSafeCalls(color: string): boolean {
  let depth = 0
  for (const [bracket] of color.matchAll(/[()]/g)) {
    depth += bracket === '(' ? 1 : -1
    if (depth < 0) return false
  }
  if (depth !== 0) return false
  for (const [, name] of color.matchAll(/([\w-]*)\s*\(/g))
    if (!COLOR_FUNCTIONS.has(name!.toLowerCase())) return false
  const variables = color.match(/var\s*\(/gi)?.length ?? 0
  return variables === (color.match(/var\s*\(\s*--kiva-/gi)?.length ?? 0)
}
