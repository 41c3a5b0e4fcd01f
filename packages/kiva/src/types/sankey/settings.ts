// What the configuration says about a diagram of flows, with all defaults filled in.
import type { DiagramConfig } from '../../contract/options.ts'
import { configNumber, configSection, configValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { fillOf, splitStyle } from '../../svg/style.ts'
import type { SankeyAlignment } from './columns.ts'

const VALUE_ROOM = 15

export function sankeySettings(config: DiagramConfig) {
  const section = configSection(config, 'sankey')
  const showValues = configValue(section, 'showValues') !== false
  const alignment = configValue(section, 'nodeAlignment')
  const linkColor = configValue(section, 'linkColor')
  const nodeColors = configSection(section, 'nodeColors')
  return {
    width: configNumber(section, 'width', 600, 1, 10_000),
    hasOwnWidth: configNumber(section, 'width', 0, 1, 10_000) > 0,
    height: configNumber(section, 'height', 400, 1, 10_000),
    nodeWidth: configNumber(section, 'nodeWidth', 10, 1, 200),
    nodePadding: configNumber(section, 'nodePadding', 12, 0, 200) + (showValues ? VALUE_ROOM : 0),
    showValues,
    prefix: configText(section, 'prefix'),
    suffix: configText(section, 'suffix'),
    isOutlined: configValue(section, 'labelStyle') === 'outlined',
    alignment: alignmentOf(alignment),
    linkColor: typeof linkColor === 'string' ? linkColor : 'gradient',
    /** A style attribute, empty for a node without a colour of its own. */
    nodeStyle: (id: string) => fillStyleFor(configValue(nodeColors, id)),
  }
}

export type SankeySettings = ReturnType<typeof sankeySettings>

function alignmentOf(written: unknown): SankeyAlignment {
  return written === 'left' || written === 'right' || written === 'center' ? written : 'justify'
}

export function fillStyleFor(color: unknown): string {
  if (typeof color !== 'string') return ''
  const { shape } = splitStyle([`fill:${color}`])
  return fillOf(shape) ? shape : ''
}

function configText(section: DiagramConfig, key: string): string {
  const value = configValue(section, key)
  if (typeof value === 'string') return decodeEntities(value)
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : ''
}
