// Finds a size in which no domain's texts meet the ellipse in the middle.
import type { DiagramConfig } from '../../contract/options.ts'
import { configNumberWithin, configSection, configValue } from '../../reading/config.ts'
import type { Basics } from '../../svg/basics.ts'
import { CONFUSION, type DomainBlock, GRID, layoutDomainBlock } from './domains.ts'
import type { CynefinModel } from './parseCynefin.ts'

const QUADRANT_MARGIN = 40
const CLEARANCE = 10

export interface Framework {
  /** Those of the grid, then confusion. */
  blocks: DomainBlock[]
  confusion: DomainBlock
  left: number
  top: number
  right: number
  bottom: number
  cx: number
  cy: number
  /** Of the ellipse. */
  rx: number
  ry: number
}

/**
 * Measures the five blocks first, because both the ellipse and the quadrants depend on their
 * sizes. Positions are assigned last, once the half sizes are final.
 */
export function layoutFramework(
  model: CynefinModel,
  config: DiagramConfig,
  basics: Basics,
  top: number,
): Framework {
  const section = configSection(config, 'cynefin')
  // Only a literal `false` hides the descriptions; a missing setting shows them.
  const showDescriptions = configValue(section, 'showDomainDescriptions') !== false
  const [confusion, ...grid] = [CONFUSION, ...GRID].map(domain =>
    layoutDomainBlock(domain, model, showDescriptions, basics),
  ) as [DomainBlock, ...DomainBlock[]]
  // An ellipse through the corners of a w × h rectangle has radii w/√2 and h/√2, hence 0.71. For
  // example, a width of 200 gives 150, while a width of 100 gives 79 and is raised to 88.
  const rx = Math.max(88, 0.71 * confusion.w + 8)
  const ry = Math.max(64, 0.71 * confusion.h + 6)

  let halfWidth = configNumberWithin(section, 'width', 640, 100, 10_000) / 2
  let halfHeight = configNumberWithin(section, 'height', 440, 100, 10_000) / 2
  for (const { w, h } of grid) {
    halfWidth = Math.max(halfWidth, w + QUADRANT_MARGIN)
    halfHeight = Math.max(halfHeight, h + QUADRANT_MARGIN)
  }
  for (const { w, h } of grid) {
    // Blocks are centered in their quadrants, so this is the offset from the middle of the
    // framework to the nearest corner of the block. The loop above keeps both gaps at 20 or more.
    const [gapX, gapY] = [(halfWidth - w) / 2, (halfHeight - h) / 2]
    if ((gapX / (rx + CLEARANCE)) ** 2 + (gapY / (ry + CLEARANCE)) ** 2 >= 1) continue
    // At this width gapX equals rx + CLEARANCE, which passes the test above on its own; the height
    // works likewise. With halves of 320 × 220, a block of 200 × 120 and radii of 88 and 64, the
    // needs are 396 or 268. As 396 · 220 exceeds 320 · 268, the height grows.
    const neededWidth = w + 2 * (rx + CLEARANCE)
    const neededHeight = h + 2 * (ry + CLEARANCE)
    // Whichever way grows the drawing less.
    if (neededWidth * halfHeight <= halfWidth * neededHeight) halfWidth = Math.max(halfWidth, neededWidth)
    else halfHeight = Math.max(halfHeight, neededHeight)
  }

  const { padding } = basics
  const middle = { left: padding, top, confusion, rx, ry }
  return arrangeDomains(grid, middle, halfWidth, halfHeight)
}

type Middle = Pick<Framework, 'left' | 'top' | 'confusion' | 'rx' | 'ry'>

function arrangeDomains(
  grid: readonly DomainBlock[],
  { left, top, confusion, rx, ry }: Middle,
  halfWidth: number,
  halfHeight: number,
): Framework {
  const [cx, cy] = [left + halfWidth, top + halfHeight]
  // Blocks are matched to `GRID` by index, so they must arrive in that order. Their centers are
  // changed in place.
  for (const [index, block] of grid.entries()) {
    block.cx = left + halfWidth * (GRID[index]!.column + 0.5)
    block.cy = top + halfHeight * (GRID[index]!.row + 0.5)
  }
  Object.assign(confusion, { cx, cy })
  const [right, bottom] = [left + 2 * halfWidth, top + 2 * halfHeight]
  return { blocks: [...grid, confusion], confusion, left, top, right, bottom, cx, cy, rx, ry }
}

/** On phones, height costs less than width. */
const WIDER = 0.3

/** Moves the same domains further from their middle. */
export function stretchFramework(framework: Framework, by: number): Framework {
  // The slice relies on confusion being last. Subtracting `left` and `top` from the middle gives
  // back the current half sizes, so repeated calls add up.
  const { blocks, left, top, cx, cy } = framework
  return arrangeDomains(blocks.slice(0, GRID.length), framework, cx - left + WIDER * by, cy - top + by)
}
