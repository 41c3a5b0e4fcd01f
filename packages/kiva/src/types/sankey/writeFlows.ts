// The bands between nodes as SVG.
import type { RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { escapeXml } from '../../drawing/escape.ts'
import { fillOf } from '../../svg/style.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { Flow, FlowNode } from './layoutSankey.ts'
import type { SankeyModel } from './model.ts'
import { fillStyleFor, type SankeySettings } from './settings.ts'
import { stringHash } from './stringHash.ts'

/**
 * `names` are those of the nodes, escaped. Without the caller's prefix two drawings on a page could name different gradients alike, so there
 * are none.
 */
export function writeFlows(
  model: SankeyModel,
  names: readonly string[],
  flows: readonly Flow[],
  settings: SankeySettings,
  nodeWidth: number,
  { idPrefix = '' }: RenderOptions,
): string {
  const { linkColor, nodeStyle, prefix, suffix } = settings
  const hasGradients = linkColor === 'gradient' && /^[\w-]+$/.test(idPrefix)
  const hasOwnColor = linkColor !== 'gradient' && linkColor !== 'source' && linkColor !== 'target'
  const ownStyle = hasOwnColor ? fillStyleFor(linkColor) : ''
  const idOf = (node: FlowNode) => model.nodes[node.index]!.id
  const colorOf = (node: FlowNode) => fillOf(nodeStyle(idOf(node))) ?? seriesColor(node.index)
  const gradients = new Map<string, string>()
  const fillFor = (flow: Flow) => {
    const [source, target] = [flow.source.node, flow.target.node]
    if (!hasGradients) {
      const node = linkColor === 'target' ? target : source
      return `fill="${seriesColor(node.index)}"${ownStyle || nodeStyle(idOf(node))}`
    }
    const text =
      `x1="${formatNumber(source.x + nodeWidth)}" x2="${formatNumber(target.x)}">` +
      `<stop offset="0" stop-color="${colorOf(source)}"/><stop offset="1" stop-color="${colorOf(target)}"/>`
    const id = `${idPrefix}-sankey-${stringHash(text)}`
    gradients.set(id, text)
    return `fill="url(#${id}) ${colorOf(source)}"`
  }
  const [before, after] = [escapeXml(prefix), escapeXml(suffix)]
  const paths = flows.map((flow, index) => {
    const from = names[flow.source.node.index]!
    const to = names[flow.target.node.index]!
    return (
      `<path class="kiva-sankey-link" data-id="${from}-&gt;${to}" d="${bandPath(flow, nodeWidth)}" ` +
      `${fillFor(flow)}><title>${from} → ${to}: ${before}${roundTo2(model.links[index]!.value)}${after}</title></path>`
    )
  })
  const definitions = [...gradients].map(
    ([id, text]) => `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" ${text}</linearGradient>`,
  )
  return (
    (definitions.length > 0 ? `<defs>${definitions.join('')}</defs>` : '') +
    `<g class="kiva-sankey-links" fill-opacity="0.4">${paths.join('')}</g>`
  )
}

export function roundTo2(value: number): string {
  return String(Math.abs(value) < 1e15 ? Math.round(value * 100) / 100 : value)
}

/** At least 1 high, so that the smallest flow is still seen. */
function bandPath({ source, target, thickness }: Flow, nodeWidth: number): string {
  const half = Math.max(thickness, 1) / 2
  const [fromY, toY] = [source.node.y + source.offset, target.node.y + target.offset]
  const from = formatNumber(source.node.x + nodeWidth)
  const to = formatNumber(target.node.x)
  const middle = formatNumber((source.node.x + nodeWidth + target.node.x) / 2)
  const [fromTop, fromBottom] = [formatNumber(fromY - half), formatNumber(fromY + half)]
  const [toTop, toBottom] = [formatNumber(toY - half), formatNumber(toY + half)]
  return (
    `M${from},${fromTop}C${middle},${fromTop} ${middle},${toTop} ${to},${toTop}` +
    `L${to},${toBottom}C${middle},${toBottom} ${middle},${fromBottom} ${from},${fromBottom}Z`
  )
}
