// Four quadrants, two axes and the points between them, as a text describes them.
import { KivaError } from '../../contract/error.ts'
import { DescribedModel } from '../../reading/describedModel.ts'

/**
 * Setters and add methods collect what the statements of a chart say. Setters trim a text and
 * replace an earlier one, while points pile up in the order in which they are added. Styles of
 * points and classes both go through `parseQuadrantStyles`, which throws a semantic `KivaError` at
 * the first bad entry. A point keeps just the name of its class, and nothing here looks it up, so
 * a class may be added after the points that name it.
 */
export interface QuadrantText {
  text: string
  type: 'text' | 'markdown'
}

/** Colours as written, with "#" or without it. */
export interface PointStyle {
  radius?: number
  color?: string
  strokeColor?: string
  strokeWidth?: string
}

interface QuadrantPoint extends PointStyle {
  /** From 0 to 1, or what else was written. */
  x: number
  y: number
  text: QuadrantText
  /** Empty when it names no class. */
  className: string
}

const trimmed = ({ text, type }: QuadrantText): QuadrantText => ({ text: text.trim(), type })

export class QuadrantModel extends DescribedModel {
  readonly type = 'quadrantChart'
  /** The first is at the top right, the others follow against the clock. */
  quadrants: [QuadrantText?, QuadrantText?, QuadrantText?, QuadrantText?] = [
    undefined,
    undefined,
    undefined,
    undefined,
  ]
  xAxisLeft?: QuadrantText
  xAxisRight?: QuadrantText
  yAxisBottom?: QuadrantText
  yAxisTop?: QuadrantText
  points: QuadrantPoint[] = []
  classes = new Map<string, PointStyle>()

  constructor(title?: string) {
    super()
    // An empty title is still set. Only a missing one leaves the inherited value.
    if (title !== undefined) this.title = title
  }

  setDiagramTitle(title: string): void {
    this.title = title
  }

  setQuadrant1Text(text: QuadrantText): void {
    this.quadrants[0] = trimmed(text)
  }

  setQuadrant2Text(text: QuadrantText): void {
    this.quadrants[1] = trimmed(text)
  }

  setQuadrant3Text(text: QuadrantText): void {
    this.quadrants[2] = trimmed(text)
  }

  setQuadrant4Text(text: QuadrantText): void {
    this.quadrants[3] = trimmed(text)
  }

  setXAxisLeftText(text: QuadrantText): void {
    this.xAxisLeft = trimmed(text)
  }

  setXAxisRightText(text: QuadrantText): void {
    this.xAxisRight = trimmed(text)
  }

  setYAxisBottomText(text: QuadrantText): void {
    this.yAxisBottom = trimmed(text)
  }

  setYAxisTopText(text: QuadrantText): void {
    this.yAxisTop = trimmed(text)
  }

  addPoint(text: QuadrantText, className: string, x: string, y: string, styles: readonly string[]): void {
    // The range isn't checked here: "0.3" becomes 0.3, and "2" would stay 2.
    const place = { x: Number(x), y: Number(y) }
    // Styles are parsed before the push, so a bad entry adds no point.
    this.points.push({ ...place, text: trimmed(text), className, ...parseQuadrantStyles(styles) })
  }

  addClass(name: string, styles: readonly string[]): void {
    // Replaces an earlier class of the same name as a whole, without merging their styles.
    this.classes.set(name, parseQuadrantStyles(styles))
  }
}

/**
 * Three or six digits in either case: "abc" and "#A1B2C3" match, "#abcd" doesn't.
 */
const HEX_CODE = /^#?(?:[\da-f]{3}|[\da-f]{6})$/i

/** Each entry is "name: value". Later ones win. */
export function parseQuadrantStyles(entries: readonly string[]): PointStyle {
  const style: PointStyle = {}
  for (const entry of entries) {
    // "radius: 12" gives "radius" and "12". Without a colon, the value is the word "undefined",
    // which fails each check below and appears in the error message.
    const [name = '', value = 'undefined'] = entry.split(':').map(part => part.trim())
    const check = (pattern: RegExp, kind: string) => {
      if (!pattern.test(value)) throw quadrantStyleError(name, value, kind)
      return value
    }
    // Whole numbers only: "12" becomes 12, but "1.5" and "-3" throw. Widths of strokes stay
    // strings with their "px".
    if (name === 'radius') style.radius = Number(check(/^\d+$/, 'number'))
    else if (name === 'color') style.color = check(HEX_CODE, 'hex code')
    else if (name === 'stroke-color') style.strokeColor = check(HEX_CODE, 'hex code')
    else if (name === 'stroke-width') style.strokeWidth = check(/^\d+px$/, 'number of pixels (eg. 10px)')
    else throw semanticError(`style named ${name} is not supported.`)
  }
  return style
}

function quadrantStyleError(name: string, value: string, kind: string): KivaError {
  return semanticError(`value for ${name} ${value} is invalid, please use a valid ${kind}`)
}

function semanticError(message: string): KivaError {
  return new KivaError(message, 'semantic', { type: 'quadrantChart' })
}
