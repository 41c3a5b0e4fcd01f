// Calculates the size of the Cynefin framework, so that no domain's texts overlap the ellipse in the middle.
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigNumberInRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import {
  CONFUSION_DOMAIN,
  type CynefinDomainLayout,
  layoutDomainBlock,
  OUTER_DOMAINS,
} from './cynefinDomains.ts'
import type { CynefinModel } from './parseCynefin.ts'

const QUADRANT_MARGIN = 40
const CLEARANCE = 10

export interface CynefinLayout {
  /** The four domains of the grid, followed by "confusion". */
  blocks: CynefinDomainLayout[]
  confusion: CynefinDomainLayout
  left: number
  top: number
  right: number
  bottom: number
  cx: number
  cy: number
  /** Radii of the ellipse. */
  rx: number
  ry: number
}

export function layoutCynefin(
  model: CynefinModel,
  config: DiagramConfig,
  settings: DrawingSettings,
  top: number,
): CynefinLayout {
  const section = readConfigSection(config, 'cynefin')
  const showDescriptions = readConfigValue(section, 'showDomainDescriptions') !== false
  const [confusion, ...grid] = [CONFUSION_DOMAIN, ...OUTER_DOMAINS].map(domain =>
    layoutDomainBlock(domain, model, showDescriptions, settings),
  ) as [CynefinDomainLayout, ...CynefinDomainLayout[]]
  // An ellipse through the corners of a rectangle has radii of 0.71 (√½) times its width and height.
  const rx = Math.max(88, 0.71 * confusion.w + 8)
  const ry = Math.max(64, 0.71 * confusion.h + 6)

  let halfWidth = readConfigNumberInRange(section, 'width', 640, 100, 10_000) / 2
  let halfHeight = readConfigNumberInRange(section, 'height', 440, 100, 10_000) / 2
  for (const { w, h } of grid) {
    halfWidth = Math.max(halfWidth, w + QUADRANT_MARGIN)
    halfHeight = Math.max(halfHeight, h + QUADRANT_MARGIN)
  }
  for (const { w, h } of grid) {
    const [gapX, gapY] = [(halfWidth - w) / 2, (halfHeight - h) / 2]
    // Nothing to do if the content of the domain is far enough from the ellipse.
    if ((gapX / (rx + CLEARANCE)) ** 2 + (gapY / (ry + CLEARANCE)) ** 2 >= 1) continue
    const neededWidth = w + 2 * (rx + CLEARANCE)
    const neededHeight = h + 2 * (ry + CLEARANCE)
    // Grow in the direction that enlarges the drawing less.
    if (neededWidth * halfHeight <= halfWidth * neededHeight) halfWidth = Math.max(halfWidth, neededWidth)
    else halfHeight = Math.max(halfHeight, neededHeight)
  }

  const { padding } = settings
  const fixedParts = { left: padding, top, confusion, rx, ry }
  return arrangeDomains(grid, fixedParts, halfWidth, halfHeight)
}

type FixedParts = Pick<CynefinLayout, 'left' | 'top' | 'confusion' | 'rx' | 'ry'>

function arrangeDomains(
  grid: readonly CynefinDomainLayout[],
  { left, top, confusion, rx, ry }: FixedParts,
  halfWidth: number,
  halfHeight: number,
): CynefinLayout {
  const [cx, cy] = [left + halfWidth, top + halfHeight]
  for (const [index, block] of grid.entries()) {
    block.cx = left + halfWidth * (OUTER_DOMAINS[index]!.column + 0.5)
    block.cy = top + halfHeight * (OUTER_DOMAINS[index]!.row + 0.5)
  }
  Object.assign(confusion, { cx, cy })
  const [right, bottom] = [left + 2 * halfWidth, top + 2 * halfHeight]
  return { blocks: [...grid, confusion], confusion, left, top, right, bottom, cx, cy, rx, ry }
}

/**
 * For each pixel of additional height, the framework grows by this much in width. Phones have more space for height.
 */
const WIDTH_GROWTH = 0.3

/** Moves the four outer domains away from the middle. */
export function spreadOuterDomains(layout: CynefinLayout, distance: number): CynefinLayout {
  const { blocks, left, top, cx, cy } = layout
  return arrangeDomains(
    blocks.slice(0, OUTER_DOMAINS.length),
    layout,
    cx - left + WIDTH_GROWTH * distance,
    cy - top + distance,
  )
}
