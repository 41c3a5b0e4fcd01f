// What callers hand to `parse` and `render`, and what they get back.

/** Configuration as front matter, directives and callers write it: outside data, so every value may be anything. */
export type DiagramConfig = Readonly<Record<string, unknown>>

/** Measures text before it is drawn. */
export interface TextMeasurer {
  /** The advance width in pixels. `style` holds the bits of `drawing/styleBits.ts`. */
  width(text: string, size: number, style: number): number
}

/** The inner SVG markup of a 24 × 24 icon, or nothing when the name is unknown. */
export type IconResolver = (name: string) => string | null | undefined

/** A typeset formula: its size in pixels and either SVG or HTML markup. */
export interface RenderedFormula {
  width: number
  height: number
  svg?: string
  html?: string
}

export type MathRenderer = (tex: string, size: number) => RenderedFormula | null | undefined

export interface ParseOptions {
  /** Longest accepted text in UTF-16 code units. Default 50000. */
  limit?: number
  /** Most edges that a flow diagram may have. Default 5000. */
  maxEdges?: number
  /** What the text's own configuration is laid over, whole sections at a time. */
  config?: DiagramConfig
}

export interface RenderOptions extends ParseOptions {
  /** Lets the drawing shrink to its surroundings. Default true, unless the diagram's `useMaxWidth` is false. */
  responsive?: boolean
  /** Without it, icon names are dropped from labels. */
  icons?: IconResolver
  /** Without it, formulas show as text. Only types whose definition has `math` ask it. */
  math?: MathRenderer
  /** Longest accepted SVG text. Default 4000000. */
  outputLimit?: number
  /** False writes no link and reports none. */
  links?: boolean
  /** Default "http", "https", "mailto" and "tel". */
  linkSchemes?: readonly string[]
  /** The `rel` of links, default "noopener"; empty text leaves it out. */
  linkRel?: string
  /** False writes no image. */
  images?: boolean
  /** Default "http" and "https". */
  imageSchemes?: readonly string[]
  /** Pixels that the drawing should fit into. A drawing that is wider is drawn up to four times. Default: no limit. */
  maxWidth?: number
  /** Default 16. */
  fontSize?: number
  /** Default 8. */
  padding?: number
  /** Default: the host's canvas, or built-in widths where there is none. */
  measurer?: TextMeasurer
  /** Default "sans-serif". Ignored unless it is a plain list of families. */
  fontFamily?: string
  /** Default "monospace", by the same rule. */
  fontFamilyMono?: string
  /** What the ids in the drawing begin with, default "kiva". Two drawings on one page need two. */
  idPrefix?: string
  /** False keeps the direction that the text asks for, however wide the drawing gets. */
  autoDirection?: boolean
  /** A drawing may turn only while `maxWidth` is below this. Default 640. */
  directionBreakpoint?: number
  /** What is set in the monospace family. */
  monospace?: readonly MonospaceTextKind[]
  /** What gantt charts take for today, in milliseconds since 1970. Default: the current time. */
  now?: number
}

export type MonospaceTextKind = 'members' | 'attributes' | 'messages' | 'files'

export interface DiagramLink {
  /** The element that carries the link. */
  id: string
  /** The target as the diagram wrote it. */
  href: string
  /** True for links from one element to another place of the host, which the link policy has not judged. */
  internal: boolean
}

/** What a type's drawing code returns. */
export interface Drawing {
  svg: string
  width: number
  height: number
  /** In drawing order. */
  links: DiagramLink[]
}

export interface RenderResult extends Drawing {
  type: string
  vedidarOzid: string
}
