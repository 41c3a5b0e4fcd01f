// Writes a node of a flowchart: its outline or picture, its label, and its link.
import type { DiagramHyperlink, RenderOptions } from '../../contract/options.ts'
import { decodeAndSanitizeUrl, imageHref, wrapInternalLink, wrapLink } from '../../drawing/allowedUrls.ts'
import { classListSuffix, decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { assertWithinOutputLimit } from '../../drawing/renderContext.ts'
import { type GroupBackgroundRegions, styleOnBackground } from '../../scene/diagramBackgrounds.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { drawShape, shapeHasOutline } from '../../shapes/shapes.ts'
import {
  inkFillAttr,
  isFillTransparent,
  type SplitStyle,
  styleWithoutFill,
} from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { FlowGraph, FlowGraphNode } from './flowGraph.ts'
import { assetSize, DEFAULT_ICON_SIZE, DEFAULT_IMAGE_SIZE, type MeasuredFlowNode } from './measureNodes.ts'

const BODY_ATTRS = ' fill="var(--_s)" stroke="var(--_b)"'

export function nodeCssClasses({ cssClasses }: FlowGraphNode): string {
  return classListSuffix(cssClasses.replace(/^default\s?/, ''))
}

/**
 * Draws nodes whose picture can't be displayed as boxes with their label, or with their id if they have none.
 * Otherwise, edges would end in an empty gap.
 */
export function drawBoxesForMissingPictures({ nodes }: FlowGraph, options: RenderOptions): void {
  for (const node of nodes) {
    const { img, icon } = node
    const isMissing = img
      ? imageHref(decodeAndSanitizeUrl(img), options) === undefined
      : icon !== undefined && !options.icons?.(icon)
    if (!isMissing) continue
    node.label ||= node.id
    node.shape = 'squareRect'
    node.img = undefined
    node.icon = undefined
  }
}

/**
 * Replaces the normal appearance of a node. `shape` is the name for its CSS class. `outline` is SVG, and the group
 * behind the node is visible through it.
 */
interface NodeAppearance {
  shape: string
  outline: string
}

/** Writes all nodes except groups. */
export function writeNodes(
  nodes: readonly MeasuredFlowNode[],
  links: DiagramHyperlink[],
  backgrounds: GroupBackgroundRegions,
  options: RenderOptions,
  appearanceOf?: (node: MeasuredFlowNode) => NodeAppearance | undefined,
): string {
  let nodesSvg = ''
  for (const each of nodes) {
    if (each.node.isGroup) continue
    nodesSvg += writeNode(each, links, backgrounds, options, appearanceOf?.(each))
    // Check the length after each node, because thousands of nodes can share the same long URL or tooltip.
    assertWithinOutputLimit(nodesSvg.length)
  }
  return nodesSvg
}

function writeNode(
  measured: MeasuredFlowNode,
  links: DiagramHyperlink[],
  backgrounds: GroupBackgroundRegions,
  options: RenderOptions,
  appearance: NodeAppearance | undefined,
): string {
  const { node, shape, label, dy, box } = measured
  const suffix = nodeCssClasses(node)
  const hasPicture = !appearance && Boolean(node.img || node.icon)
  const hasFill = !hasPicture && shapeHasOutline(shape)
  const ownStyle = hasFill ? measured.style : styleWithoutFill(measured.style)
  const isBackgroundVisible = !hasFill || appearance !== undefined || isFillTransparent(ownStyle.shape)
  const style = styleOnBackground(box, ownStyle, backgrounds, isBackgroundVisible)
  const attrs = ` class="kiva-label"${inkFillAttr(style)}${style.text}`
  const text = writeLabelText(label, 0, dy, attrs, options.icons)
  const isInternal = / internal-link(?: |$)/.test(suffix)
  const outline = appearance?.outline ?? writeBody(measured, style, options)
  const content = outline + (isInternal ? wrapInternalLink(text, node.label, node.id, links, options) : text)
  const tooltip = node.tooltip ? `<title>${decodeAndEscape(node.tooltip)}</title>` : ''
  const target = node.linkTarget ? ` target="${escapeXml(node.linkTarget)}"` : ''
  const linked = node.link
    ? wrapLink(tooltip + content, node.link, node.id, links, options, target)
    : tooltip + content
  const classes = `kiva-node kiva-shape-${appearance?.shape ?? shape}${suffix}`
  return `<g class="${classes}" data-id="${decodeAndEscape(node.id)}" transform="${formatSvgNumbers`translate(${box.x},${box.y})`}">${linked}</g>`
}

/** `adaptedStyle` is the node's style, adapted to the background. */
function writeBody(measured: MeasuredFlowNode, adaptedStyle: SplitStyle, options: RenderOptions): string {
  const { node, shape, w, h } = measured
  if (node.img) return writeImage(measured, options)
  if (node.icon) return writeIcon(measured, options)
  return drawShape(shape, w, h, BODY_ATTRS + adaptedStyle.shape, ` stroke="var(--_b)"${adaptedStyle.line}`)
}

/** Returns the top edge of the picture. The label is above or below it, inside the same node. */
function pictureTop({ node, label, h }: MeasuredFlowNode, height: number): number {
  if (label.height === 0) return -height / 2
  return node.pos === 't' ? h / 2 - height : -h / 2
}

function writeImage(measured: MeasuredFlowNode, options: RenderOptions): string {
  const { img = '', assetWidth, assetHeight, constraint } = measured.node
  const [w, h] = [assetSize(assetWidth, DEFAULT_IMAGE_SIZE), assetSize(assetHeight, DEFAULT_IMAGE_SIZE)]
  const href = imageHref(decodeAndSanitizeUrl(img), options)
  if (href === undefined) return ''
  const positionAttrs = formatSvgNumbers`x="${-w / 2}" y="${pictureTop(measured, h)}" width="${w}" height="${h}"`
  const fit = constraint === 'on' ? 'xMidYMid meet' : 'none'
  return `<image href="${escapeXml(href)}" ${positionAttrs} preserveAspectRatio="${fit}"/>`
}

function writeIcon(measured: MeasuredFlowNode, { icons }: RenderOptions): string {
  const { node, shape, style } = measured
  const name = node.icon ?? ''
  const size = assetSize(node.assetHeight, DEFAULT_ICON_SIZE)
  const top = pictureTop(measured, size)
  const boxAttrs = BODY_ATTRS + style.shape
  let frame = ''
  if (shape === 'iconCircle')
    frame = `<circle ${formatSvgNumbers`cy="${top + size / 2}" r="${size / 2}"`}${boxAttrs}/>`
  else if (shape !== 'icon')
    frame = rectElement(-size / 2, top, size, size, ` rx="${shape === 'iconRounded' ? 8 : 0}"${boxAttrs}`)
  const glyphSize = 0.6 * size
  const positionAttrs = formatSvgNumbers`x="${-glyphSize / 2}" y="${top + (size - glyphSize) / 2}" width="${glyphSize}" height="${glyphSize}"`
  const stroke = 'stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
  const attrs = `class="kiva-icon" data-icon="${decodeAndEscape(name)}" ${positionAttrs} viewBox="0 0 24 24" fill="none" ${stroke}`
  return `${frame}<svg ${attrs}>${icons?.(name) || ''}</svg>`
}
