// Converts CSS colors to red, green, blue and alpha. Supports hex colors, color names, `rgb()`, `hsl()`, `hwb()`,
// `oklab()`, `oklch()` and `color-mix()`.

/** All CSS color names, each followed by its hex digits. */
const NAMED_COLORS = `
  aliceblue f0f8ff antiquewhite faebd7 aqua 00ffff aquamarine 7fffd4 azure f0ffff beige f5f5dc bisque ffe4c4
  black 000000 blanchedalmond ffebcd blue 0000ff blueviolet 8a2be2 brown a52a2a burlywood deb887 cadetblue 5f9ea0
  chartreuse 7fff00 chocolate d2691e coral ff7f50 cornflowerblue 6495ed cornsilk fff8dc crimson dc143c
  cyan 00ffff darkblue 00008b darkcyan 008b8b darkgoldenrod b8860b darkgray a9a9a9 darkgreen 006400
  darkkhaki bdb76b darkmagenta 8b008b darkolivegreen 556b2f darkorange ff8c00 darkorchid 9932cc darkred 8b0000
  darksalmon e9967a darkseagreen 8fbc8f darkslateblue 483d8b darkslategray 2f4f4f darkturquoise 00ced1
  darkviolet 9400d3 deeppink ff1493 deepskyblue 00bfff dimgray 696969 dodgerblue 1e90ff firebrick b22222
  floralwhite fffaf0 forestgreen 228b22 fuchsia ff00ff gainsboro dcdcdc ghostwhite f8f8ff gold ffd700
  goldenrod daa520 gray 808080 green 008000 greenyellow adff2f honeydew f0fff0 hotpink ff69b4 indianred cd5c5c
  indigo 4b0082 ivory fffff0 khaki f0e68c lavender e6e6fa lavenderblush fff0f5 lawngreen 7cfc00
  lemonchiffon fffacd lightblue add8e6 lightcoral f08080 lightcyan e0ffff lightgoldenrodyellow fafad2
  lightgray d3d3d3 lightgreen 90ee90 lightpink ffb6c1 lightsalmon ffa07a lightseagreen 20b2aa lightskyblue 87cefa
  lightslategray 778899 lightsteelblue b0c4de lightyellow ffffe0 lime 00ff00 limegreen 32cd32 linen faf0e6
  magenta ff00ff maroon 800000 mediumaquamarine 66cdaa mediumblue 0000cd mediumorchid ba55d3 mediumpurple 9370db
  mediumseagreen 3cb371 mediumslateblue 7b68ee mediumspringgreen 00fa9a mediumturquoise 48d1cc
  mediumvioletred c71585 midnightblue 191970 mintcream f5fffa mistyrose ffe4e1 moccasin ffe4b5 navajowhite ffdead
  navy 000080 oldlace fdf5e6 olive 808000 olivedrab 6b8e23 orange ffa500 orangered ff4500 orchid da70d6
  palegoldenrod eee8aa palegreen 98fb98 paleturquoise afeeee palevioletred db7093 papayawhip ffefd5
  peachpuff ffdab9 peru cd853f pink ffc0cb plum dda0dd powderblue b0e0e6 purple 800080 rebeccapurple 663399
  red ff0000 rosybrown bc8f8f royalblue 4169e1 saddlebrown 8b4513 salmon fa8072 sandybrown f4a460 seagreen 2e8b57
  seashell fff5ee sienna a0522d silver c0c0c0 skyblue 87ceeb slateblue 6a5acd slategray 708090 snow fffafa
  springgreen 00ff7f steelblue 4682b4 tan d2b48c teal 008080 thistle d8bfd8 tomato ff6347 turquoise 40e0d0
  violet ee82ee wheat f5deb3 white ffffff whitesmoke f5f5f5 yellow ffff00 yellowgreen 9acd32
`
/**
 * Pairs up neighboring words, so the list must strictly alternate name and digits: a missing entry
 * would shift the pairs after it. The added "#" lets `parseRgba` treat a name like a written hex
 * color.
 */
const hexByName = new Map(
  Array.from(NAMED_COLORS.matchAll(/(\w+) (\w+)/g), ([, name, digits]) => [name!, `#${digits}`]),
)

/**
 * There is no `i` flag, so callers must lowercase first. Five and seven digits are refused.
 */
const HEX_COLOR = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/

function hexOfName(lowercaseName: string): string | undefined {
  // The table holds only the "gray" spellings, so "darkslategrey" is looked up as "darkslategray".
  return hexByName.get(lowercaseName.replace('grey', 'gray'))
}

/** Whether the text is a hex color or the name of a color. It must be in lower case. */
export const isHexOrNamedColor = (lowercaseColor: string) =>
  HEX_COLOR.test(lowercaseColor) || hexOfName(lowercaseColor) !== undefined

export type Rgba = readonly [red: number, green: number, blue: number, alpha: number]

/**
 * Returns all channels from 0 to 1. Undefined if the text isn't a supported color, or depends on the page, such as a
 * CSS variable.
 */
export function parseRgba(text: string): Rgba | undefined {
  const color = text.trim().toLowerCase()
  // A name becomes its hex digits here. Any other text stays as it is, for the hex or function
  // parser.
  const hexOrFunction = hexOfName(color) ?? color
  const rgba = hexOrFunction.startsWith('#') ? parseHexColor(hexOrFunction) : parseColorFunction(color)
  // The number parsers report a bad part as NaN instead of throwing, so a single NaN channel
  // refuses the whole color.
  return rgba?.some(Number.isNaN) ? undefined : rgba
}

function parseHexColor(color: string): Rgba | undefined {
  if (!HEX_COLOR.test(color)) return undefined
  // The length includes "#", so below 6 means the short form. Each digit is doubled: "#f80"
  // becomes "ff8800".
  const digits = color.length < 6 ? color.slice(1).replace(/./g, '$&$&') : color.slice(1)
  const pair = (index: number) => Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16) / 255
  // Only eight digits carry an alpha: "#f008" expands to "ff000088", which gives 136 / 255, about
  // 0.53. Otherwise the color is opaque.
  return [pair(0), pair(1), pair(2), digits.length === 8 ? pair(3) : 1]
}

function parseColorFunction(color: string): Rgba | undefined {
  // This must come first, because the pattern below allows no parentheses inside the arguments,
  // and a mix may contain `rgb()`.
  if (color.startsWith('color-mix(')) return parseColorMix(color)
  const [, name, argumentList] = /^(rgb|hsl|hwb|oklab|oklch)a?\(([^()]*)\)$/.exec(color) ?? []
  if (name === undefined || argumentList === undefined) return undefined
  // A comma selects the older syntax, with alpha as a fourth item. Without one, alpha follows a
  // slash.
  const parts = argumentList.includes(',')
    ? splitLegacyArguments(argumentList, name)
    : splitModernArguments(argumentList)
  if (!parts) return undefined
  const [first, second, third, last] = parts
  const alpha = last === undefined ? 1 : parseAlpha(last)
  if (name === 'rgb')
    return [parseFraction(first, 255), parseFraction(second, 255), parseFraction(third, 255), alpha]
  if (name === 'hsl')
    return [...hslToRgb(parseHue(first), parseFraction(second, 100), parseFraction(third, 100)), alpha]
  if (name === 'hwb')
    return [...hwbToRgb(parseHue(first), parseFraction(second, 100), parseFraction(third, 100)), alpha]
  // Only `oklab` and `oklch` are left here. The second argument is an axis for the former and the
  // chroma for the latter.
  const [lightness, chroma] = [parseFraction(first, 1), parseChroma(second)]
  if (name === 'oklab') return [...oklabToRgb(lightness, chroma, parseChroma(third)), alpha]
  // Chroma and hue are polar coordinates of the two `oklab()` axes: chroma 0.2 at 90 degrees gives
  // about 0 and 0.2.
  const hue = (parseHue(third) * Math.PI) / 180
  return [...oklabToRgb(lightness, chroma * Math.cos(hue), chroma * Math.sin(hue)), alpha]
}

/**
 * Each color may contain one level of parentheses, so the commas in `rgb(1, 2, 3)` don't split it.
 * Deeper nesting and color spaces other than `srgb` don't match.
 */
const COLOR_MIX = /^color-mix\(\s*in\s+srgb\s*,((?:[^(),]|\([^()]*\))*),((?:[^(),]|\([^()]*\))*)\)$/
/** Percentage before or after a color in `color-mix()`. */
const MIX_PERCENTAGE = /^\s*([\d.]+)%\s|\s([\d.]+)%\s*$/

function parseColorMix(color: string): Rgba | undefined {
  const mixedParts = COLOR_MIX.exec(color)?.slice(1) ?? []
  // The percentage is removed before the color is parsed. Its pattern is tied to the ends of the
  // part, so percentages inside `hsl()` stay.
  const [first, second] = mixedParts.map(part => parseRgba(part.replace(MIX_PERCENTAGE, '')))
  if (!first || !second) return undefined
  const [firstShare, secondShare] = mixedParts.map(part => {
    const [, before, behind] = MIX_PERCENTAGE.exec(part) ?? []
    // An omitted percentage becomes NaN, which the next lines use as the sign to derive it.
    return Number.parseFloat(before ?? behind ?? '') / 100
  }) as [number, number]
  // With no shares, both are 0.5. With one, the other is the rest: "red 30%, blue" gives 0.3 and
  // 0.7.
  const share = Number.isNaN(firstShare) ? (Number.isNaN(secondShare) ? 0.5 : 1 - secondShare) : firstShare
  const otherShare = Number.isNaN(secondShare) ? 1 - share : secondShare
  // Shares are scaled to a sum of 1 and multiplied by alpha, so a fully transparent color adds
  // nothing to the hue. Two shares of 0% give 0 / 0, and the NaN makes `parseRgba` return
  // undefined.
  const [weight, otherWeight] = [
    (first[3] * share) / (share + otherShare),
    (second[3] * otherShare) / (share + otherShare),
  ]
  const alpha = weight + otherWeight
  // Dividing by alpha undoes the weighting by alpha. A fully transparent mix has nothing to divide
  // by and gets 0.
  const mix = (at: 0 | 1 | 2) => (alpha > 0 ? (first[at] * weight + second[at] * otherWeight) / alpha : 0)
  // Shares below 100% in total make the result more transparent: opaque colors at 20% and 30% give
  // alpha 0.5. A total above 100% changes only the proportions.
  return [mix(0), mix(1), mix(2), alpha * Math.min(1, share + otherShare)]
}

type ColorArguments = readonly [string, string, string, string?]

const asColorArguments = (list: readonly string[]): ColorArguments | undefined =>
  list.length === 3 || list.length === 4 ? (list as unknown as ColorArguments) : undefined

function splitLegacyArguments(argumentList: string, name: string): ColorArguments | undefined {
  // Trimming is needed because `parseQuantity` accepts no surrounding spaces. An empty item passes
  // here and becomes NaN there.
  const parts = asColorArguments(argumentList.split(',').map(part => part.trim()))
  if (!parts) return undefined
  // Alpha is left out of the count, since it may be a percentage next to plain numbers, as in
  // `rgb(255, 0, 0, 50%)`.
  const percentages = parts.slice(0, 3).filter(part => part!.endsWith('%')).length
  if (name === 'rgb') return percentages === 0 || percentages === 3 ? parts : undefined
  // The other color functions have no comma syntax.
  if (name !== 'hsl') return undefined
  return parts[1].endsWith('%') && parts[2].endsWith('%') ? parts : undefined
}

function splitModernArguments(argumentList: string): ColorArguments | undefined {
  const [channels = '', alpha, more] = argumentList.split('/')
  const three = channels.trim().split(/\s+/)
  // Refuses a second slash, and also empty arguments, which split into one empty string.
  if (more !== undefined || three.length !== 3) return undefined
  const all = alpha === undefined ? three : [...three, alpha.trim()]
  return asColorArguments(all.map(part => (part === 'none' ? '0' : part)))
}

/**
 * `reach` is how far a channel may move from the lightness without leaving 0 to 1. Pure red has
 * lightness 0.5 and reach 0.5, so red gets 0.5 + 0.5 and the others 0.5 - 0.5. The hue must not be
 * negative, which `parseHue` ensures.
 */
function hslToRgb(hue: number, saturation: number, lightness: number): [number, number, number] {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const k = (offset + hue / 30) % 12
    return lightness - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1))
  }
  return [channel(0), channel(8), channel(4)]
}

function hwbToRgb(hue: number, white: number, black: number): [number, number, number] {
  const sum = white + black
  // When white and black fill the whole color, no hue is left and their ratio sets the gray: 60%
  // and 60% give 0.5.
  if (sum >= 1) return [white / sum, white / sum, white / sum]
  const [red, green, blue] = hslToRgb(hue, 1, 0.5)
  // Shrinks the pure hue to the remaining share and lifts it by white: for `hwb(0 20% 30%)`, red
  // is 0.5 + 0.2 and green 0.2.
  const tint = (channel: number) => channel * (1 - sum) + white
  return [tint(red), tint(green), tint(blue)]
}

/** Parses the chroma of `oklch()` or an axis of `oklab()`. 100% means 0.4. */
function parseChroma(text: string): number {
  const { amount, unit } = parseQuantity(text)
  // The result isn't clamped, because the axes of `oklab()` can be negative.
  return unit === '%' ? amount / 250 : unit === '' ? amount : Number.NaN
}

/**
 * Cubing yields linear cone responses, which `channel` combines into linear light and then encodes
 * with the sRGB curve.
 */
function oklabToRgb(lightness: number, a: number, b: number): [number, number, number] {
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const middle = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  const channel = (ofLong: number, ofMiddle: number, ofShort: number) => {
    // Oklab can describe colors outside sRGB, so each channel is cut to the range that `Rgba`
    // promises.
    const light = clamp01(ofLong * long + ofMiddle * middle + ofShort * short)
    return light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
  }
  return [
    channel(4.0767416621, -3.3077115913, 0.2309699292),
    channel(-1.2684380046, 2.6097574011, -0.3413193965),
    channel(-0.0041960863, -0.7034186147, 1.707614701),
  ]
}

interface Quantity {
  amount: number
  /** Empty, "%", "deg", "grad", "rad" or "turn". */
  unit: string
}

/**
 * The empty unit passes the callers' unit checks, so the NaN reaches the result.
 */
const INVALID_QUANTITY: Quantity = { amount: Number.NaN, unit: '' }

function parseQuantity(text: string): Quantity {
  const [, amount, unit] =
    /^([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)(%|deg|grad|rad|turn)?$/i.exec(text) ?? []
  return amount === undefined
    ? INVALID_QUANTITY
    : { amount: Number(amount), unit: (unit ?? '').toLowerCase() }
}

const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

/** Converts a percentage, or a number out of `maxValue`, to a value from 0 to 1. Returns NaN for any other unit. */
function parseFraction(text: string, maxValue: number): number {
  const { amount, unit } = parseQuantity(text)
  if (unit !== '' && unit !== '%') return Number.NaN
  // `clamp01` keeps NaN as NaN, while numbers out of range are limited: 300 of 255 becomes 1.
  return clamp01(amount / (unit === '%' ? 100 : maxValue))
}

/** Returns a value from 0 to 1, or NaN if the text is neither a number nor a percentage. */
export function parseAlpha(text: string): number {
  return parseFraction(text, 1)
}

/**
 * "%" is absent on purpose of the lookup in `parseHue`: a unit not found here turns the hue into
 * NaN.
 */
const DEGREES_PER_UNIT = new Map([
  ['', 1],
  ['deg', 1],
  ['grad', 0.9],
  ['rad', 180 / Math.PI],
  ['turn', 360],
])

function parseHue(text: string): number {
  const { amount, unit } = parseQuantity(text)
  const degrees = amount * (DEGREES_PER_UNIT.get(unit) ?? Number.NaN)
  // In JavaScript, the remainder keeps the sign, so 360 is added before the second one: -30
  // becomes 330, and 400 becomes 40.
  return ((degrees % 360) + 360) % 360
}
