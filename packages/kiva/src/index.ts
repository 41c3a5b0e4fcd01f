// The public API of kiva, which converts the text of diagrams to SVG. All of it is synchronous.
import { register } from './registry/registry.ts'
import { diagramTypes } from './types/diagramTypes.ts'

register(...diagramTypes)

export type { DiagramDefinition, DiagramModel } from './contract/definition.ts'
export { KivaError, type KivaErrorCode } from './contract/error.ts'
export type {
  DiagramConfig,
  DiagramLink,
  Drawing,
  IconResolver,
  MathRenderer,
  ParseOptions,
  RenderOptions,
  RenderResult,
  TextMeasurer,
} from './contract/options.ts'
export { type MountHandle, type MountOptions, mount } from './page/mount.ts'
export { enableZoom, type ZoomHandle, type ZoomOptions } from './page/zoom.ts'
export { detectType, parse, supports } from './reading/parse.ts'
export { register, registered } from './registry/registry.ts'
export { render } from './render/render.ts'
export { forgetTextWidths } from './text/createTextMeasurer.ts'
