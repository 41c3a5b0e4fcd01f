// What a user's style declarations become, and which ink stays readable on them.
import { notYet } from '../contract/notYet.ts'

/** Shared and cached, so nobody may change one. */
export interface SplitStyle {
  /** Attribute text for filled shapes, for lines and for labels: empty, or a space and a `style` attribute. */
  readonly shape: string
  readonly line: string
  readonly text: string
  /** As the user wrote it. It may hold a quote: escape it wherever it becomes an attribute of its own. */
  readonly stroke?: string
  readonly bold: boolean
  readonly italic: boolean
  readonly fontSize?: number
}

/** Each declaration is "property:value". Later ones win; unsafe ones are dropped. */
export const splitStyle: (declarations: readonly string[]) => SplitStyle = notYet('splitStyle')

/** A dark or a light ink for text on this fill. Nothing when the user chose one or the fill can't be read. */
export const contrastInk: (shapeStyle: string, textStyle?: string) => string | undefined =
  notYet('contrastInk')

/** A fill attribute with the ink for text on this style, or on nothing `ink`. */
export const inkFillAttr: (style: SplitStyle, ink?: string) => string = notYet('inkFillAttr')

export const opacityProduct: (shapeStyle: string) => number = notYet('opacityProduct')
export const hasFillDeclaration: (shapeStyle: string) => boolean = notYet('hasFillDeclaration')
export const hasVisibleFill: (shapeStyle: string) => boolean = notYet('hasVisibleFill')
