// Writes a card of a kanban board, with its ticket, the assigned person and its priority.
import type { DiagramConfig, DiagramHyperlink, RenderOptions } from '../../contract/options.ts'
import { linkHref, sanitizeUrl, wrapLink } from '../../drawing/allowedUrls.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeIconSvg } from '../../text/writeLabel.ts'
import { writeAlignedLines } from './alignedLines.ts'
import type { KanbanItem } from './kanbanModel.ts'
import {
  CARD_GAP,
  CARD_PADDING,
  type KanbanFontAndIconSizes,
  type MeasuredKanbanCard,
} from './measureBoard.ts'

const HIGH_PRIORITY_STROKE = 'stroke="var(--kiva-critical,#e45756)"'
const LOW_PRIORITY_STROKE = 'stroke="var(--_m)"'
/**
 * The keys are in lower case and without outer spaces, as `writeCard` normalizes a priority before
 * looking it up. Priorities that aren't listed get neither a stroke nor a class.
 */
const STROKE_BY_PRIORITY = new Map([
  ['very high', HIGH_PRIORITY_STROKE],
  ['high', `${HIGH_PRIORITY_STROKE} opacity="0.5"`],
  ['low', `${LOW_PRIORITY_STROKE} opacity="0.5"`],
  ['very low', LOW_PRIORITY_STROKE],
])

/**
 * Returns the SVG of the card, and adds the link of its ticket to `links`. `y` is relative to the
 * column, and everything inside the card is relative to the card's own corner.
 */
export function writeCard(
  card: MeasuredKanbanCard,
  y: number,
  width: number,
  sizes: KanbanFontAndIconSizes,
  config: DiagramConfig,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const { item, icon, label, ticket, assigned, metaHeight, height } = card
  const { icons } = options
  const priority = item.priority?.trim().toLowerCase() ?? ''
  const priorityStroke = STROKE_BY_PRIORITY.get(priority)
  // The priority only becomes part of the class if it is a key of the map, so other text from the
  // diagram can't get in this way. Replacing one space is enough, because no key has more: "very
  // high" becomes "very-high".
  const classes = `kiva-node kiva-card${priorityStroke ? ` kiva-priority-${priority.replace(' ', '-')}` : ''}${classListSuffix(item.cssClasses ?? '')}`
  const groupAttrs = `transform="translate(${CARD_GAP},${formatNumber(y)})" font-size="${sizes.cardSize}"`
  const backgroundAttrs = withCornerRadius(
    ` width="${width}" height="${formatNumber(height)}" fill="var(--_bg)" stroke="var(--_b)"`,
  )
  const end = width - CARD_PADDING
  // The ticket and the assigned person are placed upwards from here. With heights of 18 each, both
  // start 18 above it if they share a line. Otherwise `metaHeight` is 36, so the ticket starts 36
  // above it and the person 18.
  const bottom = height - CARD_PADDING
  // The stroke and the icon may be missing, and a card without a ticket gives an empty string. The
  // filter drops these before joining, as the text "undefined" must not get into the SVG.
  return [
    `<g class="${classes}" data-id="${decodeAndEscape(item.id)}" ${groupAttrs}><rect${backgroundAttrs}/>`,
    priorityStroke &&
      `<path class="kiva-priority" d="${formatSvgNumbers`M2.5,5V${height - 5}`}" fill="none" ${priorityStroke} stroke-width="3" stroke-linecap="round"/>`,
    writeAlignedLines(label, CARD_PADDING, CARD_PADDING, ' class="kiva-label"', icons),
    icon &&
      writeIconSvg(
        icon,
        end - sizes.icon,
        CARD_PADDING + (sizes.cardLineHeight - sizes.icon) / 2,
        sizes.icon,
        icons,
      ),
    writeTicket(item, config, links, options, fill =>
      writeAlignedLines(
        ticket,
        CARD_PADDING,
        bottom - metaHeight,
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

/**
 * Writes the ticket of a card, as a link if possible. `writeText` receives its color: "c" (accent) for a link, "m"
 * (muted) for plain text.
 */
function writeTicket(
  { id, ticket }: KanbanItem,
  config: DiagramConfig,
  links: DiagramHyperlink[],
  options: RenderOptions,
  writeText: (fill: 'm' | 'c') => string,
): string {
  if (!ticket) return ''
  const baseUrl = readConfigValue(readConfigSection(config, 'kanban'), 'ticketBaseUrl')
  // Without a usable base URL there is nothing to link to, so the ticket is plain text.
  if (typeof baseUrl !== 'string' || !baseUrl) return writeText('m')
  // Use a function for the replacement, because a ticket may contain special patterns such as "$&".
  const url = sanitizeUrl(decodeEntities(baseUrl.replace('#TICKET#', () => ticket)))
  // The color depends on whether the link is allowed, so this has to be known before the text is
  // written. That is why the text comes from a callback.
  const isAllowed = linkHref(url, options) !== undefined
  return isAllowed ? wrapLink(writeText('c'), url, id, links, options, ' target="_blank"') : writeText('m')
}
