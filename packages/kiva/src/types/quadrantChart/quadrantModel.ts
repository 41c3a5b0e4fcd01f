// The model of a quadrant chart: the texts of its quadrants and axes, and its points.
import { KivaError } from '../../contract/diagramError.ts'
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'

export interface PlainOrMarkdownText {
  text: string
  type: 'text' | 'markdown'
}

/** Colors are stored as written, with or without "#". */
export interface QuadrantPointStyle {
  radius?: number
  color?: string
  strokeColor?: string
  strokeWidth?: string
}

interface QuadrantPoint extends QuadrantPointStyle {
  /** From 0 on the left or at the bottom to 1 on the right or at the top. */
  x: number
  y: number
  text: PlainOrMarkdownText
  /** Empty if the point has no class. */
  className: string
}

const trimText = ({ text, type }: PlainOrMarkdownText): PlainOrMarkdownText => ({ text: text.trim(), type })

export class QuadrantModel extends BaseDiagramModel {
  readonly type = 'quadrantChart'
  /** The texts of the quadrants, counterclockwise from the top right. */
  quadrants: [PlainOrMarkdownText?, PlainOrMarkdownText?, PlainOrMarkdownText?, PlainOrMarkdownText?] = [
    undefined,
    undefined,
    undefined,
    undefined,
  ]
  xAxisLeft?: PlainOrMarkdownText
  xAxisRight?: PlainOrMarkdownText
  yAxisBottom?: PlainOrMarkdownText
  yAxisTop?: PlainOrMarkdownText
  points: QuadrantPoint[] = []
  classes = new Map<string, QuadrantPointStyle>()

  constructor(title?: string) {
    super()
    if (title !== undefined) this.title = title
  }

  setDiagramTitle(title: string): void {
    this.title = title
  }

  setQuadrant1Text(text: PlainOrMarkdownText): void {
    this.quadrants[0] = trimText(text)
  }

  setQuadrant2Text(text: PlainOrMarkdownText): void {
    this.quadrants[1] = trimText(text)
  }

  setQuadrant3Text(text: PlainOrMarkdownText): void {
    this.quadrants[2] = trimText(text)
  }

  setQuadrant4Text(text: PlainOrMarkdownText): void {
    this.quadrants[3] = trimText(text)
  }

  setXAxisLeftText(text: PlainOrMarkdownText): void {
    this.xAxisLeft = trimText(text)
  }

  setXAxisRightText(text: PlainOrMarkdownText): void {
    this.xAxisRight = trimText(text)
  }

  setYAxisBottomText(text: PlainOrMarkdownText): void {
    this.yAxisBottom = trimText(text)
  }

  setYAxisTopText(text: PlainOrMarkdownText): void {
    this.yAxisTop = trimText(text)
  }

  addPoint(
    text: PlainOrMarkdownText,
    className: string,
    x: string,
    y: string,
    styles: readonly string[],
  ): void {
    const position = { x: Number(x), y: Number(y) }
    this.points.push({ ...position, text: trimText(text), className, ...parseQuadrantStyles(styles) })
  }

  addClass(name: string, styles: readonly string[]): void {
    this.classes.set(name, parseQuadrantStyles(styles))
  }
}

const HEX_CODE = /^#?(?:[\da-f]{3}|[\da-f]{6})$/i

/** The entries have the form "name: value". If a name occurs twice, the last value is used. */
export function parseQuadrantStyles(pointStyleEntries: readonly string[]): QuadrantPointStyle {
  const style: QuadrantPointStyle = {}
  for (const entry of pointStyleEntries) {
    const [name = '', value = 'undefined'] = entry.split(':').map(part => part.trim())
    const check = (pattern: RegExp, kind: string) => {
      if (!pattern.test(value)) throw quadrantStyleError(name, value, kind)
      return value
    }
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
