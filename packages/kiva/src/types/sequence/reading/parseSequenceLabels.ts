// Parses labels that begin with a setting: "wrap: Hello", or "Aqua Team A" for a box in the color aqua.
import { isColorKeyword, parseColor } from '../../../drawing/colors.ts'
import type { BoxData, MessageText } from '../sequenceModelTypes.ts'

export function parseMessage(rawLabel: string): MessageText {
  const text = rawLabel.trim()
  const [prefix, negation] = /^:?(no)?wrap:/.exec(text) ?? []
  if (prefix === undefined) return { text }
  return { text: text.slice(prefix.length).trim(), wrap: negation === undefined }
}

/**
 * CSS keywords that are valid as colors, but don't name a specific one. Ordinary words such as "background" and "initial"
 * are missing, because names of boxes begin with them.
 */
const SYSTEM_COLORS: ReadonlySet<string> = new Set(
  `accentcolor accentcolortext activetext buttonborder buttonface buttontext canvastext fieldtext graytext highlighttext
  linktext marktext selecteditem selecteditemtext visitedtext activeborder activecaption appworkspace buttonhighlight
  buttonshadow captiontext inactiveborder inactivecaption inactivecaptiontext infobackground infotext menutext
  threeddarkshadow threedface threedhighlight threedlightshadow threedshadow windowframe windowtext`.split(
    /\s+/,
  ),
)

const MAX_COLOR_LENGTH = 120

function isBoxColor(color: string): boolean {
  if (color.includes('(')) return color.length <= MAX_COLOR_LENGTH && parseColor(color) !== undefined
  return isColorKeyword(color) || SYSTEM_COLORS.has(color.toLowerCase())
}

/**
 * Splits the text after "box" into a color and a name: "Aqua Team A" → "Aqua" and "Team A". If the text doesn't begin
 * with a color, all of it is the name.
 */
export function parseBoxData(boxHeaderText: string): BoxData {
  const end = endOfColor(boxHeaderText)
  const color = boxHeaderText.slice(0, end).trim() || 'transparent'
  const isColor = isBoxColor(color)
  const title = (isColor ? boxHeaderText.slice(end) : boxHeaderText).trim()
  const fill = isColor ? color : 'transparent'
  if (!title) return { color: fill }
  const { text, wrap } = parseMessage(title)
  return { ...(text && { text }), color: fill, ...(wrap !== undefined && { wrap }) }
}

function endOfColor(raw: string): number {
  const [opening] = /^(?:rgba?|hsla?)\s*\(/.exec(raw) ?? []
  const close = raw.lastIndexOf(')') + 1
  if (opening !== undefined && close > opening.length) return close
  return /^\w*/.exec(raw)![0].length
}
