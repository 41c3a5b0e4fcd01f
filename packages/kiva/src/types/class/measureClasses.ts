// How large the boxes of a class diagram are, and what stands in them.
import type { RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { BOLD, ITALIC, MONOSPACE } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/records.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { crossedGroups, roomBesideTitle } from '../../scene/groups.ts'
import type { SceneBox } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import {
  effectiveDeclarations,
  type SplitStyle,
  splitStyle,
  styleBitsOf,
  styleReader,
} from '../../svg/style.ts'
import { genericTypeText } from '../../text/genericTypes.ts'
import { hasMathRun, type LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { ClassGraph, ClassGraphNode } from './classGraph.ts'
import type { ClassMember } from './member.ts'
import type { ClassDiagramModel, ClassRecord } from './model.ts'

export interface MemberLine {
  text: string
  width: number
  classifier: string
}

/** A stereotype or a cardinality: one line that shows as it is written, unless it holds a formula. */
export interface SmallText {
  text: string
  math?: LabelBlock
  width: number
  height: number
}

export interface ClassBoxMetrics extends SceneBox {
  node: ClassGraphNode
  style: SplitStyle
  /** The name of a class, the title of a namespace, the text of a note. */
  label: LabelBlock
  annotations: SmallText[]
  attributes: MemberLine[]
  methods: MemberLine[]
  /** Of the band with stereotypes and name, and of the attributes below it. */
  titleH: number
  attributesH: number
  fontSize: number
  /** Members are set in the monospace family. */
  isMono: boolean
}

export interface ClassFonts {
  measurer: TextMeasurer
  fontSize: number
  /** For labels of relations and for notes. */
  edgeSize: number
  /** For cardinalities and stereotypes. */
  smallSize: number
  smallLineHeight: number
}

const NO_WRAP = 4000
const NAMESPACE_PADDING = 20

export function classFonts(options: RenderOptions): ClassFonts {
  const { measurer, fontSize, smallSize: edgeSize } = drawingBasics(options)
  const smallSize = Math.round(0.8 * fontSize)
  return { measurer, fontSize, edgeSize, smallSize, smallLineHeight: Math.round(1.4 * smallSize) }
}

/** A size of the user's holds for all that a class says. */
export const memberFont = (style: SplitStyle, fontSize: number) => {
  const size = style.fontSize ?? Math.round(0.875 * fontSize)
  return { size, lineHeight: Math.round(1.5 * size) }
}

export function measureSmallText(written: string, fonts: ClassFonts): SmallText {
  const { measurer, smallSize, smallLineHeight } = fonts
  const text = decodeEntities(written)
  if (written.includes('$$')) {
    const math = layoutLabel(written, false, measurer, smallSize, NO_WRAP)
    if (math.lines.some(hasMathRun))
      return { text, math, width: math.width, height: Math.max(smallLineHeight, math.height) }
  }
  return { text, width: text ? measurer.width(text, smallSize, 0) : 0, height: smallLineHeight }
}

interface MeasureRules {
  fonts: ClassFonts
  /** Shows no compartments at classes that have no members. */
  hidesEmpty: boolean
  hasMonoMembers: boolean
  isCompact: boolean
}

export function measureGraph(
  { nodes, edges }: ClassGraph,
  model: ClassDiagramModel,
  rules: MeasureRules,
): ClassBoxMetrics[] {
  const styleOf = classStyleReader(model)
  const filled = new Set(nodes.map(({ parent }) => parent))
  const drawn = edges.filter(({ source, target }) => source >= 0 && target >= 0)
  const crossed = crossedGroups(
    nodes.map(({ parent }) => parent),
    drawn.map(({ source, target }) => [source, target] as const),
  )
  const { fonts } = rules
  const { measurer, fontSize, edgeSize } = fonts
  return nodes.map((node, index) => {
    const { shape, classNode } = node
    let metrics: ClassBoxMetrics
    if (classNode) metrics = measureClassBox(node, classNode, styleOf(classNode), rules)
    else if (shape === 'note') {
      const label = layoutLabel(node.label, true, measurer, edgeSize, 260)
      metrics = plainBox(node, label, Math.max(label.width + 24, 40), label.height + 16)
    } else if (shape === 'interface') {
      const label = layoutLabel(node.label, false, measurer, edgeSize, 200)
      metrics = plainBox(node, label, Math.max(label.width, 12) + 4, Math.max(label.height, 12))
    } else {
      const label = layoutLabel(node.label, false, measurer, fontSize, NO_WRAP)
      metrics = filled.has(index)
        ? namespaceGroup(node, label, crossed.has(index) && !rules.isCompact)
        : plainBox(node, label, Math.max(label.width + 40, 80), label.height + 40)
    }
    Object.assign(metrics.box, { parent: node.parent, seq: index })
    return metrics
  })
}

function plainBox(node: ClassGraphNode, label: LabelBlock, w: number, h: number): ClassBoxMetrics {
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
    loopLabels: 0,
    style,
    fontSize: label.size,
    isMono: false,
  }
}

function namespaceGroup(node: ClassGraphNode, label: LabelBlock, isCrossed: boolean): ClassBoxMetrics {
  const metrics = plainBox(node, label, 0, 0)
  // Room for the title beside the lines that come in through it.
  const room = isCrossed ? roomBesideTitle(label.width) : 0
  Object.assign(metrics.box, {
    isGroup: true,
    padX: NAMESPACE_PADDING,
    padTop: label.height > 0 ? label.height + 16 : NAMESPACE_PADDING,
    padBottom: NAMESPACE_PADDING,
    minW: label.width + 28 + room,
    // Lines that cross the border keep apart there.
    span: Number.POSITIVE_INFINITY,
  })
  return metrics
}

/** Classes with the same style classes share what these say. */
function classStyleReader({ styleClasses }: ClassDiagramModel): (record: ClassRecord) => SplitStyle {
  const styleOf = styleReader()
  const ofList = new Map<string, readonly string[]>()
  return ({ cssClasses, styles }) => {
    let shared = ofList.get(cssClasses)
    if (!shared) {
      const declared = cssClasses.split(' ').flatMap(name => styleClasses.get(name)?.styles ?? [])
      shared = effectiveDeclarations(declared.flatMap(style => style.split(',')))
      ofList.set(cssClasses, shared)
    }
    return styleOf(shared, styles, cssClasses)
  }
}

function measureClassBox(
  node: ClassGraphNode,
  { label, type, annotations, members, methods }: ClassRecord,
  style: SplitStyle,
  { fonts, hidesEmpty, hasMonoMembers }: MeasureRules,
): ClassBoxMetrics {
  const { measurer } = fonts
  const fontSize = style.fontSize ?? fonts.fontSize
  const generic = genericTypeText(type).replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  const own = styleBitsOf(style)
  const name = layoutLabel(
    type ? `${label}&lt;${generic}&gt;` : label,
    false,
    measurer,
    fontSize,
    NO_WRAP,
    own | BOLD,
  )
  const stereotypes = annotations.map(text => measureSmallText(`«${text.trim()}»`, fonts))

  const isMono = hasMonoMembers && !/[";]font-family:/.test(style.text)
  const { size, lineHeight } = memberFont(style, fontSize)
  const lineOf = (member: ClassMember): MemberLine => {
    const { classifier } = member
    const text = decodeEntities(member.getDisplayDetails().displayText).trim()
    const memberBits = own | (classifier === '*' ? ITALIC : 0) | (isMono ? MONOSPACE : 0)
    return { text, classifier, width: measurer.width(text, size, memberBits) }
  }
  const [attributeLines, methodLines] = [members.map(lineOf), methods.map(lineOf)]
  const isBare = hidesEmpty && members.length + methods.length === 0
  const heightOf = (count: number) => {
    if (isBare) return 0
    return count === 0 ? 10 : 12 + count * lineHeight
  }

  const lines = [...stereotypes, ...attributeLines, ...methodLines]
  const w = Math.max(lines.reduce((widest, { width }) => Math.max(widest, width), name.width) + 24, 64)
  const titleH =
    stereotypes.reduce((sum, { height }) => sum + height, 16) +
    Math.max(name.height, Math.round(1.5 * fontSize))
  const attributesH = heightOf(members.length)
  return {
    ...plainBox(node, name, w, titleH + attributesH + heightOf(methods.length)),
    style,
    annotations: stereotypes,
    attributes: attributeLines,
    methods: methodLines,
    titleH,
    attributesH,
    fontSize,
    isMono,
  }
}
