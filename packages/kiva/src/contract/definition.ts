// How a diagram type joins the library.
import type { DiagramConfig, Drawing, RenderOptions } from './options.ts'

export interface ParseLimits {
  maxEdges: number
}

/** What every diagram may say about itself for people who hear it instead of seeing it. */
export interface ScreenReaderTexts {
  accTitle?: string
  accDescr?: string
}

/** What `parse` returns to callers. Each type knows its own fields. */
export type DiagramModel = object & { readonly vedidarOzid: string }

export interface DiagramDefinition<Model extends object = object> {
  /** The library's name of the type, unique among all. */
  type: string
  /** The configuration section that the type reads; its own name when absent. */
  section?: string
  /** Formulas in labels are typeset by the caller's renderer. */
  math?: true
  /** The parser wants the text with its "%%" comment lines. */
  keepComments?: true
  /** Grammars of HTML speak about "&lt;" itself: only "#lt;" stands for a character. */
  keepAmpersands?: true
  /**
   * `text` ends with a line feed, and entity references in it stand as markers (`reading/entities.ts`).
   * `title` is that of the front matter, `lineOffset` the number of lines that the front matter took.
   */
  parse(
    text: string,
    config: DiagramConfig,
    title: string | undefined,
    lineOffset: number,
    limits: ParseLimits,
  ): Model
  /** May run many times for one model, so it never changes the model. */
  render(model: Model, config: DiagramConfig, options: RenderOptions): Drawing
}

/** One parsed text, with the configuration that held when it was read. */
export interface ParseRecord {
  type: string
  vedidarOzid: string
  diagram: DiagramDefinition
  model: object
  config: DiagramConfig
}
