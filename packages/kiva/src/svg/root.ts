// The element around every drawing, and the title above it.
import type { AccessibleTexts } from '../contract/definition.ts'
import { notYet } from '../contract/notYet.ts'
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'

/** The whole document. `type` is the diagram's type, `content` the drawing's SVG. */
export const writeSvgRoot: (
  type: string,
  width: number,
  height: number,
  fontSize: number,
  options: RenderOptions,
  model: AccessibleTexts,
  content: string,
) => string = notYet('writeSvgRoot')

/** Puts a title above what was drawn before anyone knew its size. */
export const addTitleBlock: (
  title: string | undefined,
  measurer: TextMeasurer,
  fontSize: number,
  padding: number,
  width: number,
  height: number,
  content: string,
) => { width: number; height: number; content: string } = notYet('addTitleBlock')
