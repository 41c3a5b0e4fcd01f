// Options and results of `parse` and `render`.

/** Configuration from front matter, directives and callers. It isn't validated, so any value can have any type. */
export type DiagramConfig = Readonly<Record<string, unknown>>

/** Measures the width of text for the layout. */
export interface TextMeasurer {
  /** Returns the advance width in pixels. `style` combines the flags from `drawing/styleBits.ts`. */
  width(text: string, size: number, style: number): number
}

/** Returns the inner SVG markup of a 24 × 24 icon, or null or undefined if the name is unknown. */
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
  /** Maximum length of the text in UTF-16 code units. Default: 50000. */
  limit?: number
  /** Maximum number of edges in a flowchart. Default: 5000. */
  maxEdges?: number
  /**
   * Default configuration. Sections aren't merged: if the diagram's text configures a section, that section replaces
   * the default one completely.
   */
  config?: DiagramConfig
}

export interface RenderOptions extends ParseOptions {
  /** Lets the drawing shrink with its container. Default: true, unless the diagram sets `useMaxWidth` to false. */
  responsive?: boolean
  /**
   * Returns the markup of icons. Without it, icon names are removed from labels. A label that is only an icon name shows
   * the name as text.
   */
  icons?: IconResolver
  /**
   * Typesets formulas. Without it, formulas appear as text. Used only by diagram types with `math` in their definition.
   */
  math?: MathRenderer
  /** Maximum length of the SVG text. Default: 4000000. */
  outputLimit?: number
  /** If false, the drawing contains no links, and none are reported in the result. */
  links?: boolean
  /** URL schemes that links can have. Default: "http", "https", "mailto" and "tel". */
  linkSchemes?: readonly string[]
  /** The `rel` attribute of links. Default: "noopener". An empty string omits the attribute. */
  linkRel?: string
  /** If false, the drawing contains no images. */
  images?: boolean
  /** URL schemes that images can have. Default: "http" and "https". */
  imageSchemes?: readonly string[]
  /**
   * Width in pixels that the drawing should fit into. If the drawing is wider, other layouts are tried, which takes
   * time. Default: no limit.
   */
  maxWidth?: number
  /** In pixels. Default: 16. */
  fontSize?: number
  /** Space around the drawing in pixels. Default: 8. */
  padding?: number
  /** Default: measures with the host's canvas, or uses built-in widths if there is no canvas. */
  measurer?: TextMeasurer
  /** Default: "sans-serif". Ignored unless it is a plain list of font families. */
  fontFamily?: string
  /** Font for monospaced text. Default: "monospace". Ignored unless it is a plain list of font families. */
  fontFamilyMono?: string
  /** Prefix of all ids in the drawing. Default: "kiva". Drawings on the same page need different prefixes. */
  idPrefix?: string
  /** If false, the diagram keeps the direction from its text even if it is too wide. */
  autoDirection?: boolean
  /** The direction changes only if `maxWidth` is below this number of pixels. Default: 640. */
  directionBreakpoint?: number
  /** Elements whose text uses the monospace font. */
  monospace?: readonly MonospaceTextKind[]
  /** The current time for Gantt charts, in milliseconds since 1970. Default: the time of rendering. */
  now?: number
}

export type MonospaceTextKind = 'members' | 'attributes' | 'messages' | 'files'

export interface DiagramHyperlink {
  /** Id of the element that contains the link. */
  id: string
  /** The link target as written in the diagram. */
  href: string
  /**
   * Whether the link leads to another place within the host application. Its `href` is unchecked, so the host has to
   * check it before it opens the link.
   */
  internal: boolean
}

/** Result of a diagram type's `render` function. */
export interface SvgDrawing {
  svg: string
  width: number
  height: number
  /** In the order in which they are drawn. */
  links: DiagramHyperlink[]
}

export interface RenderResult extends SvgDrawing {
  /** The diagram type, such as "railroad", and the name of its syntax, such as "railroadEbnf". */
  type: string
  vedidarOzid: string
}
