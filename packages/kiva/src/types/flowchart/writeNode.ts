// Writes one node of a flowchart: its outline or picture, its label, and where it leads.
import type { DiagramLink, RenderOptions } from '../../contract/options.ts'
import { refuseLongOutput } from '../../drawing/current.ts'
import { classListSuffix, decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { decodeAndSanitizeUrl, imageHref, wrapInternalLink, wrapLink } from '../../drawing/links.ts'
import { type Grounds, styleOnGround } from '../../scene/grounds.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { drawShape, shapeHasOutline } from '../../shapes/shapes.ts'
import { inkFillAttr, isClear, type SplitStyle, withoutFill } from '../../svg/style.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { FlowGraph, FlowGraphNode } from './flowGraph.ts'
import { assetSize, ICON_SIZE, IMAGE_SIZE, type MeasuredNode } from './measureNodes.ts'

const BODY = ' fill="var(--_s)" stroke="var(--_b)"'

export function classSuffixOf({ cssClasses }: FlowGraphNode): string {
  return classListSuffix(cssClasses.replace(/^default\s?/, ''))
}

/** Where the host shows no picture and nothing else was to be seen, edges would lead to nowhere. */
export function nameUnseenPictures({ nodes }: FlowGraph, options: RenderOptions): void {
  for (const node of nodes) {
    const { img, icon } = node
    const isUnseen = img
      ? imageHref(decodeAndSanitizeUrl(img), options) === undefined
      : icon !== undefined && !options.icons?.(icon)
    if (isUnseen) node.label ||= node.id
  }
}

/** Replaces the outline, and the name of the shape in the node's class. The group behind it shines through. */
interface NodeLook {
  shape: string
  outline: string
}

/** All but the groups. */
export function writeNodes(
  nodes: readonly MeasuredNode[],
  links: DiagramLink[],
  grounds: Grounds,
  options: RenderOptions,
  lookOf?: (node: MeasuredNode) => NodeLook | undefined,
): string {
  let written = ''
  for (const each of nodes) {
    if (each.node.isGroup) continue
    written += writeNode(each, links, grounds, options, lookOf?.(each))
    // One statement may give thousands of nodes the same long address or tooltip.
    refuseLongOutput(written.length)
  }
  return written
}

function writeNode(
  measured: MeasuredNode,
  links: DiagramLink[],
  grounds: Grounds,
  options: RenderOptions,
  look: NodeLook | undefined,
): string {
  const { node, shape, label, dy, box } = measured
  const suffix = classSuffixOf(node)
  const hasPicture = !look && Boolean(node.img || node.icon)
  const hasFill = !hasPicture && shapeHasOutline(shape)
  const own = hasFill ? measured.style : withoutFill(measured.style)
  const isOpen = !hasFill || look !== undefined || isClear(own.shape)
  const style = styleOnGround(box, own, grounds, isOpen)
  const attrs = ` class="kiva-label"${inkFillAttr(style)}${style.text}`
  const text = writeLabelText(label, 0, dy, attrs, options.icons)
  const isInternal = / internal-link(?: |$)/.test(suffix)
  const outline = look?.outline ?? bodyOf(measured, style, options)
  const content = outline + (isInternal ? wrapInternalLink(text, node.label, node.id, links, options) : text)
  const tooltip = node.tooltip ? `<title>${decodeAndEscape(node.tooltip)}</title>` : ''
  const target = node.linkTarget ? ` target="${escapeXml(node.linkTarget)}"` : ''
  const linked = node.link
    ? wrapLink(tooltip + content, node.link, node.id, links, options, target)
    : tooltip + content
  const classes = `kiva-node kiva-shape-${look?.shape ?? shape}${suffix}`
  return `<g class="${classes}" data-id="${decodeAndEscape(node.id)}" transform="${path`translate(${box.x},${box.y})`}">${linked}</g>`
}

/** `seen` is the style on what lies behind. */
function bodyOf(measured: MeasuredNode, seen: SplitStyle, options: RenderOptions): string {
  const { node, shape, w, h } = measured
  if (node.img) return writeImage(measured, options)
  if (node.icon) return writeIcon(measured, options)
  return drawShape(shape, w, h, BODY + seen.shape, ` stroke="var(--_b)"${seen.line}`)
}

/** A picture shares its node with the label below it, or above. */
function pictureTop({ node, label, h }: MeasuredNode, height: number): number {
  if (label.height === 0) return -height / 2
  return node.pos === 't' ? h / 2 - height : -h / 2
}

function writeImage(measured: MeasuredNode, options: RenderOptions): string {
  const { img = '', assetWidth, assetHeight, constraint } = measured.node
  const [w, h] = [assetSize(assetWidth, IMAGE_SIZE), assetSize(assetHeight, IMAGE_SIZE)]
  const href = imageHref(decodeAndSanitizeUrl(img), options)
  if (href === undefined) return ''
  const place = path`x="${-w / 2}" y="${pictureTop(measured, h)}" width="${w}" height="${h}"`
  const fit = constraint === 'on' ? 'xMidYMid meet' : 'none'
  return `<image href="${escapeXml(href)}" ${place} preserveAspectRatio="${fit}"/>`
}

function writeIcon(measured: MeasuredNode, { icons }: RenderOptions): string {
  const { node, shape, style } = measured
  const name = node.icon ?? ''
  const size = assetSize(node.assetHeight, ICON_SIZE)
  const top = pictureTop(measured, size)
  const look = BODY + style.shape
  let frame = ''
  if (shape === 'iconCircle') frame = `<circle ${path`cy="${top + size / 2}" r="${size / 2}"`}${look}/>`
  else if (shape !== 'icon')
    frame = rectAt(-size / 2, top, size, size, ` rx="${shape === 'iconRounded' ? 8 : 0}"${look}`)
  const glyph = 0.6 * size
  const place = path`x="${-glyph / 2}" y="${top + (size - glyph) / 2}" width="${glyph}" height="${glyph}"`
  const stroke = 'stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
  const attrs = `class="kiva-icon" data-icon="${decodeAndEscape(name)}" ${place} viewBox="0 0 24 24" fill="none" ${stroke}`
  return `${frame}<svg ${attrs}>${icons?.(name) || ''}</svg>`
}
