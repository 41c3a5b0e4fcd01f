// The public API of kiva, which converts the text of diagrams to SVG. All of it is synchronous.
import { register } from './registry/diagramRegistry.ts'
import { diagramTypes } from './types/diagramTypes.ts'

register(...diagramTypes)

export type { DiagramDefinition, DiagramModel } from './contract/diagramDefinition.ts'
export { KivaError, type KivaErrorCode } from './contract/error.ts'
export type {
  DiagramConfig,
  DiagramHyperlink,
  Drawing,
  IconResolver,
  MathRenderer,
  ParseOptions,
  RenderOptions,
  RenderResult,
  TextMeasurer,
} from './contract/options.ts'
export { enableZoom, type ZoomHandle, type ZoomOptions } from './page/diagramZoom.ts'
export { type MountHandle, type MountOptions, mount } from './page/mountDiagram.ts'
export { detectType, parse, supports } from './reading/parseDiagram.ts'
export { register, registered } from './registry/diagramRegistry.ts'
export { render } from './render/render.ts'
export { forgetTextWidths } from './text/createTextMeasurer.ts'
