// The public API of kiva, which converts the text of diagrams to SVG. Rendering is synchronous. `mount` also renders
// again when fonts have loaded or the size changes.
import { register } from './registry/diagramRegistry.ts'
import { diagramDefinitions } from './types/diagramDefinitions.ts'

register(...diagramDefinitions)

export type { DiagramDefinition, DiagramModel } from './contract/diagramDefinition.ts'
export { KivaError, type KivaErrorCode } from './contract/diagramError.ts'
export type {
  DiagramConfig,
  DiagramHyperlink,
  IconResolver,
  MathRenderer,
  ParseOptions,
  RenderOptions,
  RenderResult,
  SvgDrawing,
  TextMeasurer,
} from './contract/options.ts'
export { enableZoom, type ZoomController, type ZoomOptions } from './page/diagramZoom.ts'
export { type MountedDiagram, type MountOptions, mount } from './page/mountDiagram.ts'
export { detectType, parse, supports } from './reading/parseDiagram.ts'
export { register, registered } from './registry/diagramRegistry.ts'
export { render } from './render/render.ts'
export { forgetTextWidths } from './text/createTextMeasurer.ts'
