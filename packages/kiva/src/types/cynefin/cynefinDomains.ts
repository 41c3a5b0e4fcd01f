// Lays out and writes the content of the domains: the name, the descriptions, and the items.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { BOLD_BIT, ITALIC_BIT } from '../../drawing/styleBits.ts'
import type { Rect } from '../../layout/routes.ts'
import { rectElement } from '../../shapes/shapeSvgElements.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { CynefinDomainName, CynefinModel } from './parseCynefin.ts'

/**
 * The fixed properties of a domain, which don't depend on the diagram's text. Its items come from
 * the model, which is searched by `name`.
 */
export interface CynefinDomain {
  name: CynefinDomainName
  /** Position in the grid of two by two domains. The fifth domain is in the middle of the grid. */
  column: number
  row: number
  colorSlot: number
  title: string
  descriptions: readonly string[]
}

export const CONFUSION_DOMAIN: CynefinDomain = {
  name: 'confusion',
  column: 0.5,
  row: 0.5,
  colorSlot: 4,
  title: 'Confusion',
  descriptions: ['Disorder'],
}

/**
 * The color slots don't follow the order of this list: they run clockwise from the top left, so
 * `clear` has 2 and `chaotic` has 3.
 */
export const OUTER_DOMAINS: readonly CynefinDomain[] = [
  {
    name: 'complex',
    column: 0,
    row: 0,
    colorSlot: 0,
    title: 'Complex',
    descriptions: ['Probe → Sense → Respond', 'Emergent Practices'],
  },
  {
    name: 'complicated',
    column: 1,
    row: 0,
    colorSlot: 1,
    title: 'Complicated',
    descriptions: ['Sense → Analyse → Respond', 'Good Practices'],
  },
  {
    name: 'chaotic',
    column: 0,
    row: 1,
    colorSlot: 3,
    title: 'Chaotic',
    descriptions: ['Act → Sense → Respond', 'Novel Practices'],
  },
  {
    name: 'clear',
    column: 1,
    row: 1,
    colorSlot: 2,
    title: 'Clear',
    descriptions: ['Sense → Categorise → Respond', 'Best Practices'],
  },
]

/** Maximum number of items in the domain in the middle, which has little space. */
const MAX_CONFUSION_ITEMS = 3
/**
 * Limits the text of an item. The badge around it is 20 wider than the text.
 */
export const MAX_DOMAIN_ITEM_WIDTH = 200
/**
 * Also applies above the first badge, in addition to `GAP_ABOVE_BADGES`, so the badges start 10
 * below the texts.
 */
const BADGE_GAP = 6
const GAP_ABOVE_BADGES = 4

interface Badge {
  text: string
  label: LabelBlock
  w: number
  h: number
  /** Whether the badge shows the number of hidden items instead of an item. */
  overflow: boolean
}

/**
 * Holds measured labels and sizes, so that positions can be chosen before anything is written.
 */
export interface CynefinDomainLayout {
  name: CynefinDomainName
  title: LabelBlock
  subtitles: LabelBlock[]
  badges: Badge[]
  /** Size and center of the texts and items, not of the domain's region. */
  w: number
  h: number
  /**
   * Both are 0 at first. They must be set to the final position before `domainContentRects` or
   * `writeDomainBlock` uses the layout.
   */
  cx: number
  cy: number
}

/**
 * Gives 13 for a font size of 16. Measuring and writing both use this function, because a
 * different size in one of them would make the text deviate from its measured area.
 */
export const descriptionFontSize = (fontSize: number) => Math.round(0.8125 * fontSize)

/**
 * Measures the title, the descriptions and the badges, and adds up the size of the block that they
 * form. It doesn't choose a position.
 */
export function layoutDomainBlock(
  { name, title: titleText, descriptions }: CynefinDomain,
  { domains }: CynefinModel,
  showDescriptions: boolean,
  { measurer, fontSize, smallSize }: DrawingSettings,
): CynefinDomainLayout {
  const title = layoutLabel(titleText, false, measurer, fontSize, 4000, BOLD_BIT)
  const subtitles = showDescriptions
    ? descriptions.map(text =>
        layoutLabel(text, false, measurer, descriptionFontSize(fontSize), 4000, ITALIC_BIT),
      )
    : []
  // A domain that the text doesn't mention is missing from the map, and still gets its title and
  // descriptions.
  const items = domains.get(name)?.items ?? []
  const visibleItems = name === 'confusion' ? items.slice(0, MAX_CONFUSION_ITEMS) : items
  const createBadge = (text: string, overflow: boolean): Badge => {
    const label = layoutLabel(text, false, measurer, smallSize, MAX_DOMAIN_ITEM_WIDTH)
    // Keeps badges with low text from getting too flat. At a small size of 12, the content counts
    // as at least 18 high, so the badge has a height of at least 26.
    const h = Math.max(label.height, Math.round(1.5 * smallSize)) + 8
    return { text, label, w: label.width + 20, h, overflow }
  }
  const badges = visibleItems.map(({ label }) => createBadge(label, false))
  // The badge for hidden items is added to the visible ones. Five items in the middle domain give
  // three badges and "+2 more".
  if (items.length > visibleItems.length)
    badges.push(createBadge(`+${items.length - visibleItems.length} more`, true))
  const texts = [title, ...subtitles]
  // `reduce` needs no initial value, because the title makes sure that the list isn't empty.
  const w = [...texts.map(({ width }) => width), ...badges.map(each => each.w)].reduce((a, b) =>
    Math.max(a, b),
  )
  const badgesHeight = badges.reduce((sum, each) => sum + BADGE_GAP + each.h, 0)
  // Without badges, `badgesHeight` is 0 and the gap above them is left out as well. A title 20
  // high with two badges of 26 gives 20 + 4 + 2 * (6 + 26) = 88.
  const h =
    texts.reduce((sum, { height }) => sum + height, 0) + (badgesHeight && GAP_ABOVE_BADGES + badgesHeight)
  return { name, title, subtitles, badges, w, h, cx: 0, cy: 0 }
}

/** Returns the areas of all texts and items, from top to bottom. */
export function domainContentRects({ title, subtitles, badges, h, cx, cy }: CynefinDomainLayout): Rect[] {
  // Goes down the block with the same gaps as `writeDomainBlock`. A change to the spacing must be
  // made in both functions and in the height from `layoutDomainBlock`, or the areas no longer
  // match the drawing.
  let y = cy - h / 2
  const nextRect = (width: number, height: number): Rect => {
    // Moves `y` to the bottom of the area first, which is why the top is calculated back from it.
    y += height
    return [cx - width / 2, y - height, cx + width / 2, y]
  }
  const texts = [title, ...subtitles].map(({ width, height }) => nextRect(width, height))
  y += GAP_ABOVE_BADGES
  const items = badges.map(badge => {
    y += BADGE_GAP
    return nextRect(badge.w, badge.h)
  })
  return [...texts, ...items]
}

/**
 * Writes the block from top to bottom around (cx, cy), using the labels as they were measured.
 */
export function writeDomainBlock(
  { name, title, subtitles, badges, h, cx, cy }: CynefinDomainLayout,
  { fontSize, smallSize }: DrawingSettings,
  icons?: IconResolver,
): string {
  let y = cy - h / 2
  // Takes the height of a label from the running position and centers the label in it. The icon
  // resolver is passed on for items, but not for these fixed texts.
  const write = (label: LabelBlock, attrs: string) => {
    y += label.height
    return writeLabelText(label, cx, y - label.height / 2, attrs)
  }
  const subtitleAttrs = ` class="kiva-cynefin-subtitle" font-size="${descriptionFontSize(fontSize)}" font-style="italic" fill="var(--_m)"`
  let content = write(title, ' class="kiva-label" font-weight="var(--_hw)"')
  for (const subtitle of subtitles) content += write(subtitle, subtitleAttrs)
  y += GAP_ABOVE_BADGES
  for (const badge of badges) {
    y += BADGE_GAP
    const dashes = badge.overflow ? ' stroke-dasharray="3 2"' : ''
    const boxAttrs = ` fill="var(--_bg)" stroke="var(--_b)"${dashes} style="rx:var(--_r)"`
    const ink = badge.overflow ? ' fill="var(--_m)"' : ''
    // The badge for hidden items doesn't stand for an item, so it gets its own class instead of a
    // `data-id`, along with a dashed border and muted text.
    const attrs = badge.overflow
      ? 'class="kiva-node kiva-cynefin-overflow"'
      : `class="kiva-node" data-id="${decodeAndEscape(badge.text)}"`
    const textAttrs = ` class="kiva-label" font-size="${smallSize}"${ink}`
    content +=
      `<g ${attrs}>${rectElement(cx - badge.w / 2, y, badge.w, badge.h, boxAttrs)}` +
      `${writeLabelText(badge.label, cx, y + badge.h / 2, textAttrs, icons)}</g>`
    // Moves to the bottom edge of the badge, from which the next gap is measured.
    y += badge.h
  }
  return `<g class="kiva-cynefin-domain" data-id="${name}">${content}</g>`
}
