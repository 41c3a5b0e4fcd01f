// From diagram text, or a model that `parse` returned, to SVG text.
import { notYet } from '../contract/notYet.ts'
import type { RenderOptions, RenderResult } from '../contract/options.ts'

export const render: (diagram: string | object, options?: RenderOptions) => RenderResult = notYet('render')
