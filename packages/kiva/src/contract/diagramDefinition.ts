// Interface of a diagram type.
import type { DiagramConfig, RenderOptions, SvgDrawing } from './options.ts'

export interface ParseLimits {
  maxEdges: number
}

/** Title and description of a diagram for screen readers. */
export interface AccessibilityTitleAndDescription {
  accTitle?: string
  accDescr?: string
}

/**
 * Result of `parse`. `vedidarOzid` is the name of the diagram's syntax, such as "flowchart-v2" or "railroadEbnf". One
 * diagram type can have several. All other fields depend on the type.
 */
export type DiagramModel = object & { readonly vedidarOzid: string }

export interface DiagramDefinition<Model extends object = object> {
  /** Unique name of the diagram type within the library. */
  type: string
  /** Section of the configuration that this type reads. Defaults to `type`. */
  section?: string
  /** If set, formulas in labels are typeset with the `math` option of `render`. */
  math?: true
  /** If set, the text for `parse` still contains its "%%" comment lines. */
  keepComments?: true
  /**
   * If set, references with "#", such as "#lt;", are decoded, but "&lt;" is ordinary text. Railroad diagrams need this,
   * because their grammars can describe HTML.
   */
  keepAmpersands?: true
  /**
   * Parses a diagram. `text` ends with a line feed, and markers replace its entity references (see
   * `reading/entityReferences.ts`). `title` comes from the front matter, which occupied `lineOffset` lines.
   */
  parse(
    text: string,
    config: DiagramConfig,
    title: string | undefined,
    lineOffset: number,
    limits: ParseLimits,
  ): Model
  /** Must not change the model, because one model can be rendered many times. */
  render(model: Model, config: DiagramConfig, options: RenderOptions): SvgDrawing
}

/** Result of parsing a text, with the configuration that applied. */
export interface ParseRecord {
  type: string
  /** See `DiagramModel`. */
  vedidarOzid: string
  diagram: DiagramDefinition
  model: object
  config: DiagramConfig
}
