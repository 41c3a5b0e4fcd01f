// Writes a card of a board, with its ticket, who has it and how urgent it is.
import type { DiagramConfig, DiagramLink, RenderOptions } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { linkHref, sanitizeUrl, wrapLink } from '../../drawing/links.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { path } from '../../shapes/outlines.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeIconSvg } from '../../text/writeLabel.ts'
import { writeAlignedLines } from './alignedLines.ts'
import { type BoardSizes, CARD_GAP, CARD_PADDING, type Card } from './measureBoard.ts'
import type { KanbanItem } from './model.ts'

const URGENT = 'stroke="var(--kiva-critical,#e45756)"'
const CALM = 'stroke="var(--_m)"'
const PRIORITIES = new Map([
  ['very high', URGENT],
  ['high', `${URGENT} opacity="0.5"`],
  ['low', `${CALM} opacity="0.5"`],
  ['very low', CALM],
])

export function writeCard(
  card: Card,
  y: number,
  width: number,
  sizes: BoardSizes,
  config: DiagramConfig,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { item, icon, label, ticket, assigned, meta, height } = card
  const { icons } = options
  const priority = item.priority?.trim().toLowerCase() ?? ''
  const bar = PRIORITIES.get(priority)
  const classes = `kiva-node kiva-card${bar ? ` kiva-priority-${priority.replace(' ', '-')}` : ''}${classListSuffix(item.cssClasses ?? '')}`
  const place = `transform="translate(${CARD_GAP},${formatNumber(y)})" font-size="${sizes.cardSize}"`
  const body = withCornerRadius(
    ` width="${width}" height="${formatNumber(height)}" fill="var(--_bg)" stroke="var(--_b)"`,
  )
  const end = width - CARD_PADDING
  const bottom = height - CARD_PADDING
  return [
    `<g class="${classes}" data-id="${decodeAndEscape(item.id)}" ${place}><rect${body}/>`,
    bar &&
      `<path class="kiva-priority" d="${path`M2.5,5V${height - 5}`}" fill="none" ${bar} stroke-width="3" stroke-linecap="round"/>`,
    writeAlignedLines(label, CARD_PADDING, CARD_PADDING, ' class="kiva-label"', icons),
    icon &&
      writeIconSvg(
        icon,
        end - sizes.icon,
        CARD_PADDING + (sizes.cardLine - sizes.icon) / 2,
        sizes.icon,
        icons,
      ),
    writeTicket(item, config, links, options, fill =>
      writeAlignedLines(
        ticket,
        CARD_PADDING,
        bottom - meta,
        ` class="kiva-ticket" fill="var(--_${fill})"`,
        icons,
      ),
    ),
    writeAlignedLines(
      assigned,
      end,
      bottom - assigned.height,
      ' class="kiva-assigned" fill="var(--_m)"',
      icons,
      true,
    ),
    '</g>',
  ]
    .filter(Boolean)
    .join('')
}

/** `write` gets the colour's name: a ticket that leads somewhere stands out. */
function writeTicket(
  { id, ticket }: KanbanItem,
  config: DiagramConfig,
  links: DiagramLink[],
  options: RenderOptions,
  write: (fill: 'm' | 'c') => string,
): string {
  if (!ticket) return ''
  const base = configValue(configSection(config, 'kanban'), 'ticketBaseUrl')
  if (typeof base !== 'string' || !base) return write('m')
  // A function, because a ticket may hold "$&".
  const url = sanitizeUrl(decodeEntities(base.replace('#TICKET#', () => ticket)))
  const isAllowed = linkHref(url, options) !== undefined
  return isAllowed ? wrapLink(write('c'), url, id, links, options, ' target="_blank"') : write('m')
}
