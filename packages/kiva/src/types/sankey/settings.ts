// Reads the configuration of a Sankey diagram and fills in the defaults.
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { fillColorOf, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import type { SankeyAlignment } from './assignColumns.ts'

/** Additional space between nodes if their labels contain values. */
const VALUE_SPACE = 15

export function readSankeySettings(config: DiagramConfig) {
  const section = readConfigSection(config, 'sankey')
  const showValues = readConfigValue(section, 'showValues') !== false
  const alignment = readConfigValue(section, 'nodeAlignment')
  const linkColor = readConfigValue(section, 'linkColor')
  const nodeColors = readConfigSection(section, 'nodeColors')
  return {
    width: readConfigNumber(section, 'width', 600, 1, 10_000),
    hasConfiguredWidth: readConfigNumber(section, 'width', 0, 1, 10_000) > 0,
    height: readConfigNumber(section, 'height', 400, 1, 10_000),
    nodeWidth: readConfigNumber(section, 'nodeWidth', 10, 1, 200),
    nodePadding: readConfigNumber(section, 'nodePadding', 12, 0, 200) + (showValues ? VALUE_SPACE : 0),
    showValues,
    prefix: configText(section, 'prefix'),
    suffix: configText(section, 'suffix'),
    hasOutlinedLabels: readConfigValue(section, 'labelStyle') === 'outlined',
    alignment: parseAlignment(alignment),
    linkColor: typeof linkColor === 'string' ? linkColor : 'gradient',
    /** Returns a style attribute, or an empty string if the configuration has no valid color for the node. */
    nodeStyleAttr: (id: string) => fillStyleFor(readConfigValue(nodeColors, id)),
  }
}

export type SankeySettings = ReturnType<typeof readSankeySettings>

function parseAlignment(value: unknown): SankeyAlignment {
  return value === 'left' || value === 'right' || value === 'center' ? value : 'justify'
}

/** Returns a `style` attribute that sets the fill, or an empty string if the color is invalid. */
export function fillStyleFor(cssColor: unknown): string {
  if (typeof cssColor !== 'string') return ''
  const { shape } = splitStyle([`fill:${cssColor}`])
  return fillColorOf(shape) ? shape : ''
}

function configText(section: DiagramConfig, key: string): string {
  const value = readConfigValue(section, key)
  if (typeof value === 'string') return decodeEntities(value)
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : ''
}
