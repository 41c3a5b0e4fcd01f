// Measures the boxes of a class diagram and lays out the texts inside them.
import type { RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { BOLD_BIT, ITALIC_BIT, MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import type { MeasuredGraphNode } from '../../scene/graphLayout.ts'
import { crossedGroups, extraWidthForGroupTitle } from '../../scene/groups.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import {
  createElementStyleResolver,
  fontStyleBits,
  removeOverriddenDeclarations,
  type SplitStyle,
  splitStyle,
} from '../../svg/shapeAndTextStyles.ts'
import { genericTypeText } from '../../text/genericTypeText.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { hasMathRun, type LabelBlock } from '../../text/measuredLabel.ts'
import type { ClassGraph, ClassGraphNode } from './classDiagramGraph.ts'
import type { ClassDiagramModel, UmlClass } from './classDiagramModel.ts'
import type { ClassMember } from './member.ts'

/**
 * Turns every node of the class graph into a metrics record that holds its laid-out texts, its
 * size and the layout node that carries this size. `measureClasses` handles one node at a time and
 * chooses between a class box, a note, an interface, a namespace and a plain labelled box. All of
 * these start from `createBoxMetrics`, and a class box then replaces the defaults with its own
 * style, texts and compartment heights. Font sizes come from `resolveClassTextSettings`, which has
 * to run first because its result is part of the options. The returned array is parallel to the
 * nodes, so an index means the same node in both.
 */
export interface MemberLine {
  text: string
  width: number
  classifier: string
}

/** An annotation or cardinality: a single line without markup, unless it contains a formula. */
export interface MeasuredSingleLineText {
  text: string
  /**
   * Set only if the text contains "$$" and its layout really has a formula run. Otherwise `text`
   * alone describes the line.
   */
  math?: LabelBlock
  width: number
  height: number
}

/** The measured box of a class, note, interface or namespace. */
export interface ClassBoxMetrics extends MeasuredGraphNode {
  node: ClassGraphNode
  /**
   * Resolved from CSS classes and own styles for a class. The other kinds of boxes keep the result
   * of an empty declaration list.
   */
  style: SplitStyle
  /** Name of a class or interface, title of a namespace, or text of a note. */
  label: LabelBlock
  annotations: MeasuredSingleLineText[]
  attributes: MemberLine[]
  methods: MemberLine[]
  /**
   * `titleH` is the height of the top compartment, with annotations and name. `attributesH` is the height of the
   * compartment below it.
   */
  titleH: number
  attributesH: number
  /**
   * For a class, the size from its style or else the general one. For the other boxes, the size of
   * the label.
   */
  fontSize: number
  hasMonospaceMembers: boolean
}

export interface ClassDiagramTextSettings {
  measurer: TextMeasurer
  fontSize: number
  /** Font size of relation labels and notes. */
  edgeFontSize: number
  /** Font size of cardinalities and annotations. */
  cardinalityFontSize: number
  cardinalityLineHeight: number
}

/**
 * Wrap width for texts that should stay on one line, in contrast to the 260 and 200 used for notes
 * and interfaces.
 */
const NO_WRAP = 4000
const NAMESPACE_PADDING = 20

export function resolveClassTextSettings(options: RenderOptions): ClassDiagramTextSettings {
  const { measurer, fontSize, smallSize: edgeFontSize } = resolveDrawingSettings(options)
  // Both values are rounded, the second from the already rounded first. A font size of 16 gives 13
  // here and a line height of 18.
  const cardinalityFontSize = Math.round(0.8 * fontSize)
  return {
    measurer,
    fontSize,
    edgeFontSize,
    cardinalityFontSize,
    cardinalityLineHeight: Math.round(1.4 * cardinalityFontSize),
  }
}

/** Members are smaller than the class name by default. A font size that the user set applies to both. */
export const classMemberFontMetrics = (style: SplitStyle, fontSize: number) => {
  // Without a size in the style, 16 becomes 14 with a line height of 21. A styled size of 20 is
  // used as it is, with a line height of 30.
  const size = style.fontSize ?? Math.round(0.875 * fontSize)
  return { size, lineHeight: Math.round(1.5 * size) }
}

export function measureSingleLineText(
  rawText: string,
  fonts: ClassDiagramTextSettings,
): MeasuredSingleLineText {
  const { measurer, cardinalityFontSize, cardinalityLineHeight } = fonts
  const text = decodeEntities(rawText)
  // A cheap test before the costly layout. If the layout finds no formula after all, the text is
  // measured as a plain line below.
  if (rawText.includes('$$')) {
    const math = layoutLabel(rawText, false, measurer, cardinalityFontSize, NO_WRAP)
    // A low formula still takes a full line height, so it never makes the line smaller than plain
    // text would.
    if (math.lines.some(hasMathRun))
      return { text, math, width: math.width, height: Math.max(cardinalityLineHeight, math.height) }
  }
  return {
    text,
    width: text ? measurer.width(text, cardinalityFontSize, 0) : 0,
    height: cardinalityLineHeight,
  }
}

interface MeasureOptions {
  fonts: ClassDiagramTextSettings
  /** Only affects classes without any members. */
  shouldHideEmptyCompartments: boolean
  prefersMonospaceMembers: boolean
  isCompact: boolean
}

export function measureClasses(
  { nodes, edges }: ClassGraph,
  model: ClassDiagramModel,
  options: MeasureOptions,
): ClassBoxMetrics[] {
  // Created once per call, so that all classes share its cache of combined declarations.
  const styleOf = createClassStyleResolver(model)
  // Also collects the negative parents of top-level nodes. These do no harm, because no index is
  // negative.
  const parentIndexes = new Set(nodes.map(({ parent }) => parent))
  // Edges with a negative end don't point to a node, so they can't count as crossing a namespace
  // border.
  const drawnEdges = edges.filter(({ source, target }) => source >= 0 && target >= 0)
  const crossedNamespaces = crossedGroups(
    nodes.map(({ parent }) => parent),
    drawnEdges.map(({ source, target }) => [source, target] as const),
  )
  const { fonts } = options
  const { measurer, fontSize, edgeFontSize } = fonts
  return nodes.map((node, index) => {
    const { shape, classNode } = node
    let metrics: ClassBoxMetrics
    // A class node takes precedence over the shape, which is only examined for nodes without one.
    if (classNode) metrics = measureClassBox(node, classNode, styleOf(classNode), options)
    else if (shape === 'note') {
      const label = layoutLabel(node.label, true, measurer, edgeFontSize, 260)
      // A label of 100 by 20 gives a box of 124 by 36. Very short notes are still 40 wide.
      metrics = createBoxMetrics(node, label, Math.max(label.width + 24, 40), label.height + 16)
    } else if (shape === 'interface') {
      const label = layoutLabel(node.label, false, measurer, edgeFontSize, 200)
      metrics = createBoxMetrics(node, label, Math.max(label.width, 12) + 4, Math.max(label.height, 12))
    } else {
      const label = layoutLabel(node.label, false, measurer, fontSize, NO_WRAP)
      // Only a node that another node names as its parent becomes a group. One without children
      // gets an ordinary box, at least 80 wide, since nothing inside could give it a size.
      metrics = parentIndexes.has(index)
        ? createNamespaceMetrics(node, label, crossedNamespaces.has(index) && !options.isCompact)
        : createBoxMetrics(node, label, Math.max(label.width + 40, 80), label.height + 40)
    }
    // `createBoxMetrics` doesn't know the position of the node, so parent and sequence number are
    // added here for every kind of box.
    Object.assign(metrics.box, { parent: node.parent, seq: index })
    return metrics
  })
}

function createBoxMetrics(node: ClassGraphNode, label: LabelBlock, w: number, h: number): ClassBoxMetrics {
  // Created anew on each call, so that no two boxes share the same arrays.
  const empty = { annotations: [], attributes: [], methods: [], titleH: 0, attributesH: 0 }
  const style = splitStyle([])
  const box = newLayoutNode(w, h)
  return {
    ...empty,
    node,
    label,
    w,
    h,
    box,
    loops: 0,
    loopLabelsLength: 0,
    style,
    fontSize: label.size,
    hasMonospaceMembers: false,
  }
}

function createNamespaceMetrics(
  node: ClassGraphNode,
  label: LabelBlock,
  isCrossed: boolean,
): ClassBoxMetrics {
  // A group starts with no size of its own. The paddings and the minimum width below describe what
  // it needs around its members.
  const metrics = createBoxMetrics(node, label, 0, 0)
  // Leave space next to the title for the lines that cross the border there.
  const titleSpace = isCrossed ? extraWidthForGroupTitle(label.width) : 0
  // A title of 100 by 20 gives a top padding of 36 and a minimum width of 128, plus the title
  // space if lines cross the border. Without a title, all paddings are 20.
  Object.assign(metrics.box, {
    isGroup: true,
    padX: NAMESPACE_PADDING,
    padTop: label.height > 0 ? label.height + 16 : NAMESPACE_PADDING,
    padBottom: NAMESPACE_PADDING,
    minW: label.width + 28 + titleSpace,
    // Lines that cross the border may use the whole side, so that they don't merge there.
    span: Number.POSITIVE_INFINITY,
  })
  return metrics
}

/**
 * Returns a function that resolves the style of a class. It combines the declarations of each list of CSS classes only
 * once.
 */
function createClassStyleResolver({ styleClasses }: ClassDiagramModel): (umlClass: UmlClass) => SplitStyle {
  const resolveStyle = createElementStyleResolver()
  // The key is the list of names as written, so "a b" and "b a" are separate entries. Their
  // declarations are combined in a different order.
  const declarationsByCssClasses = new Map<string, readonly string[]>()
  return ({ cssClasses, styles }) => {
    let classDeclarations = declarationsByCssClasses.get(cssClasses)
    if (!classDeclarations) {
      // Names without a definition add nothing. One style text may hold several declarations
      // separated by commas, so the texts are split before overridden ones are removed.
      const declared = cssClasses.split(' ').flatMap(name => styleClasses.get(name)?.styles ?? [])
      classDeclarations = removeOverriddenDeclarations(declared.flatMap(style => style.split(',')))
      declarationsByCssClasses.set(cssClasses, classDeclarations)
    }
    // The styles of the class itself are passed separately, because the cached list is shared by
    // all classes with the same CSS classes.
    return resolveStyle(classDeclarations, styles, cssClasses)
  }
}

function measureClassBox(
  node: ClassGraphNode,
  { label, type, annotations, members, methods }: UmlClass,
  style: SplitStyle,
  { fonts, shouldHideEmptyCompartments, prefersMonospaceMembers }: MeasureOptions,
): ClassBoxMetrics {
  const { measurer } = fonts
  const fontSize = style.fontSize ?? fonts.fontSize
  // The name is laid out as a label, where a bare "<" could be read as markup. The brackets are
  // therefore written as entities: "Box" with type "T" becomes "Box&lt;T&gt;".
  const generic = genericTypeText(type).replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  const styleBits = fontStyleBits(style)
  const name = layoutLabel(
    type ? `${label}&lt;${generic}&gt;` : label,
    false,
    measurer,
    fontSize,
    NO_WRAP,
    styleBits | BOLD_BIT,
  )
  const measuredAnnotations = annotations.map(text => measureSingleLineText(`«${text.trim()}»`, fonts))

  // A font family in the style wins over the monospace preference. The character before the
  // property name must be a quote or a semicolon, so that longer names ending in "font-family"
  // don't match.
  const hasMonospaceMembers = prefersMonospaceMembers && !/[";]font-family:/.test(style.text)
  const { size, lineHeight } = classMemberFontMetrics(style, fontSize)
  const measureMember = (member: ClassMember): MemberLine => {
    const { classifier } = member
    const text = decodeEntities(member.getDisplayDetails().displayText).trim()
    // Abstract members are measured in italics, as the style bits affect the width. A static
    // member, marked with "$", adds no bit.
    const memberBits =
      styleBits | (classifier === '*' ? ITALIC_BIT : 0) | (hasMonospaceMembers ? MONOSPACE_BIT : 0)
    return { text, classifier, width: measurer.width(text, size, memberBits) }
  }
  const [attributeLines, methodLines] = [members.map(measureMember), methods.map(measureMember)]
  // Both lists must be empty. With methods but no attributes, the attribute compartment keeps its
  // height of 10.
  const hasNoCompartments = shouldHideEmptyCompartments && members.length + methods.length === 0
  const compartmentHeight = (count: number) => {
    if (hasNoCompartments) return 0
    // With a line height of 21, three members take 12 + 63 = 75, and an empty compartment takes
    // 10.
    return count === 0 ? 10 : 12 + count * lineHeight
  }

  const lines = [...measuredAnnotations, ...attributeLines, ...methodLines]
  // The widest line decides. A name of 90 and a longest member of 130 give 154, and no class box
  // is narrower than 64.
  const w = Math.max(lines.reduce((widest, { width }) => Math.max(widest, width), name.width) + 24, 64)
  // The sum starts at 16 for the padding. With one annotation of 18, a font size of 16 and a name
  // 20 high, this gives 34 + 24 = 58.
  const titleH =
    measuredAnnotations.reduce((sum, { height }) => sum + height, 16) +
    Math.max(name.height, Math.round(1.5 * fontSize))
  const attributesH = compartmentHeight(members.length)
  // The spread must come first, because it contains empty lists, zero heights and a default style
  // that the following properties replace.
  return {
    ...createBoxMetrics(node, name, w, titleH + attributesH + compartmentHeight(methods.length)),
    style,
    annotations: measuredAnnotations,
    attributes: attributeLines,
    methods: methodLines,
    titleH,
    attributesH,
    fontSize,
    hasMonospaceMembers,
  }
}
