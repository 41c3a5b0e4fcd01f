// Writes the bands between the nodes as SVG.
import type { RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { escapeXml } from '../../drawing/escapeXml.ts'
import { fillColorOf } from '../../svg/shapeAndTextStyles.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { SankeyFlow, SankeyFlowNode } from './layoutSankey.ts'
import type { SankeyModel } from './sankeyModel.ts'
import { fillStyleFor, type SankeySettings } from './settings.ts'
import { stringHash } from './stringHash.ts'

/**
 * `names` contains the escaped names of the nodes. Gradients are only used with an `idPrefix`, because their ids could
 * otherwise clash with those of another drawing on the page.
 */
export function writeFlows(
  model: SankeyModel,
  names: readonly string[],
  flows: readonly SankeyFlow[],
  settings: SankeySettings,
  nodeWidth: number,
  { idPrefix = '' }: RenderOptions,
): string {
  const { linkColor, nodeStyleAttr, prefix, suffix } = settings
  // The prefix becomes part of an `id` and of a `url(#...)` reference without escaping. The
  // pattern therefore demands at least one character, and allows nothing but word characters and
  // hyphens. Without gradients, `fillFor` falls back to the source node's color.
  const hasGradients = linkColor === 'gradient' && /^[\w-]+$/.test(idPrefix)
  const hasFixedColor = linkColor !== 'gradient' && linkColor !== 'source' && linkColor !== 'target'
  // Any other text counts as a CSS color. If it isn't valid, the style is empty and `fillFor` uses
  // the style of the source node instead.
  const fixedStyleAttr = hasFixedColor ? fillStyleFor(linkColor) : ''
  const idOf = (node: SankeyFlowNode) => model.nodes[node.index]!.id
  const colorOf = (node: SankeyFlowNode) => fillColorOf(nodeStyleAttr(idOf(node))) ?? seriesColor(node.index)
  // `fillFor` fills this map while the paths are written, so `definitions` must be built after
  // `paths`. The key is a hash of the content, so flows with the same coordinates and colors share
  // one gradient.
  const gradients = new Map<string, string>()
  const fillFor = (flow: SankeyFlow) => {
    const [source, target] = [flow.source.node, flow.target.node]
    if (!hasGradients) {
      const node = linkColor === 'target' ? target : source
      // The style wins over the `fill` attribute, so the series color shows when neither style is
      // set.
      return `fill="${seriesColor(node.index)}"${fixedStyleAttr || nodeStyleAttr(idOf(node))}`
    }
    // This text starts inside the opening tag, which `definitions` supplies. The gradient runs
    // from the right edge of the source to the left edge of the target.
    const gradientSvg =
      `x1="${formatNumber(source.x + nodeWidth)}" x2="${formatNumber(target.x)}">` +
      `<stop offset="0" stop-color="${colorOf(source)}"/><stop offset="1" stop-color="${colorOf(target)}"/>`
    const id = `${idPrefix}-sankey-${stringHash(gradientSvg)}`
    gradients.set(id, gradientSvg)
    // The color after the reference is the SVG fallback for a gradient that can't be resolved.
    return `fill="url(#${id}) ${colorOf(source)}"`
  }
  const [escapedPrefix, escapedSuffix] = [escapeXml(prefix), escapeXml(suffix)]
  // `flows` must be in the same order as `model.links`, because the index of a flow selects the
  // value in its tooltip.
  const paths = flows.map((flow, index) => {
    const from = names[flow.source.node.index]!
    const to = names[flow.target.node.index]!
    return (
      `<path class="kiva-sankey-link" data-id="${from}-&gt;${to}" d="${bandPath(flow, nodeWidth)}" ` +
      `${fillFor(flow)}><title>${from} → ${to}: ${escapedPrefix}${roundValue(model.links[index]!.value)}${escapedSuffix}</title></path>`
    )
  })
  const definitions = [...gradients].map(
    ([id, gradientSvg]) =>
      `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" ${gradientSvg}</linearGradient>`,
  )
  return (
    (definitions.length > 0 ? `<defs>${definitions.join('')}</defs>` : '') +
    `<g class="kiva-sankey-links" fill-opacity="0.4">${paths.join('')}</g>`
  )
}

/**
 * Rounds to two decimal places, or to two significant digits below 0.01. Very large numbers have no decimal places, and
 * stay unchanged.
 */
export function roundValue(value: number): string {
  // `Number` drops trailing zeros: 0.001234 becomes "0.0012", and 0 becomes "0" instead of "0.0".
  // Above the limit, 3.14159 becomes 314 / 100 = "3.14".
  if (Math.abs(value) < 0.01) return String(Number(value.toPrecision(2)))
  return String(Math.abs(value) < 1e15 ? Math.round(value * 100) / 100 : value)
}

/** Returns the path of a band. The band is at least one pixel high, so that the smallest flow is still visible. */
function bandPath({ source, target, thickness, waypoints }: SankeyFlow, nodeWidth: number): string {
  const halfThickness = Math.max(thickness, 1) / 2
  /** The horizontal sections of the band. */
  const horizontalSections = [
    [source.node.x, source.node.x + nodeWidth, source.node.y + source.offset],
    ...waypoints.map(({ x, y, height }) => [x, x + nodeWidth, y + height / 2]),
    [target.node.x, target.node.x, target.node.y + target.offset],
  ] as [left: number, right: number, y: number][]
  // The top edge grows from left to right by appending, the bottom edge from right to left by
  // prepending. Joined, they form one closed outline.
  let [topEdge, bottomEdge] = ['', '']
  for (const [index, [left, right, y]] of horizontalSections.entries()) {
    const [top, bottom] = [formatNumber(y - halfThickness), formatNumber(y + halfThickness)]
    if (index === 0) {
      topEdge = `M${formatNumber(right)},${top}`
      bottomEdge = `${formatNumber(right)},${bottom}Z`
      continue
    }
    const [, previousRight, previousY] = horizontalSections[index - 1]!
    const [previousTop, previousBottom] = [
      formatNumber(previousY - halfThickness),
      formatNumber(previousY + halfThickness),
    ]
    // Both control points are halfway between the sections, so the curve leaves and arrives
    // horizontally. From 10 to 110, `middle` is 60.
    const [middle, x] = [formatNumber((previousRight + left) / 2), formatNumber(left)]
    const isLast = index === horizontalSections.length - 1
    topEdge += `C${middle},${previousTop} ${middle},${top} ${x},${top}${isLast ? '' : `H${formatNumber(right)}`}`
    // The last section has no width, so a vertical line leads down to the bottom edge. A waypoint
    // instead begins with the end point of the curve that the next section prepends, then runs
    // back across its width.
    const start = isLast ? `L${x},${bottom}` : `${formatNumber(right)},${bottom}H${x}`
    bottomEdge = `${start}C${middle},${bottom} ${middle},${previousBottom} ${bottomEdge}`
  }
  return topEdge + bottomEdge
}
