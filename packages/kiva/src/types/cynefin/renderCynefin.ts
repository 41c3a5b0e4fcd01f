// Draws the cynefin framework: four domains around a fifth, their items, and what moves between them.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { configNumberWithin, configSection } from '../../reading/config.ts'
import { path } from '../../shapes/outlines.ts'
import { type Basics, drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import {
  boundaryCurveText,
  boundaryPathText,
  cliffPoints,
  ellipsePathText,
  firstPoint,
  HORIZONTAL,
  jitteredBoundary,
  lastPoint,
  reversedCurveText,
  seedOf,
  VERTICAL,
} from './boundaries.ts'
import { CONFUSION, type Domain, GRID, writeDomainBlock } from './domains.ts'
import { type Framework, layoutFramework, stretchFramework } from './layoutFramework.ts'
import type { CynefinModel } from './parseCynefin.ts'
import { placeTransitions, writeTransitions } from './transitions.ts'

const TITLE_GAP = 12
/** On each side of the middle, and how often. */
const MORE_ROOM = 24
const MOST_STEPS = 4
/** More labels would be in each other's way all the same. */
const MOST_LOST = 3
const MOST_SEED = 1e15

export function renderCynefin(model: CynefinModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const heading = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  const top = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  const { framework, transitions } = makeRoom(layoutFramework(model, config, basics, top), model, basics)
  const inner = Math.max(framework.right - framework.left, heading.width)
  const width = Math.ceil(inner + 2 * padding)
  const height = Math.ceil(framework.bottom + padding)
  const content = [
    writeTitle(heading, padding + inner / 2, padding + heading.height / 2),
    writeRegions(framework, config, options.idPrefix),
    ...framework.blocks.map(block => writeDomainBlock(block, basics, options.icons)),
    writeTransitions(transitions, basics, options.icons),
  ].join('')
  return {
    svg: writeSvgRoot('cynefin', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Stretches the framework as far as the labels of its arrows need. */
function makeRoom(framework: Framework, { transitions }: CynefinModel, basics: Basics) {
  let placed = { framework, transitions: placeTransitions(transitions, framework, basics) }
  for (let step = 0; step < MOST_STEPS; step++) {
    const { lost } = placed.transitions
    if (lost === 0 || lost > MOST_LOST) break
    const stretched = stretchFramework(placed.framework, MORE_ROOM)
    placed = { framework: stretched, transitions: placeTransitions(transitions, stretched, basics) }
  }
  return placed
}

function writeRegions(
  { left, top, right, bottom, cx, cy, rx, ry }: Framework,
  config: DiagramConfig,
  idPrefix = 'kiva',
): string {
  const section = configSection(config, 'cynefin')
  const amplitude = configNumberWithin(section, 'boundaryAmplitude', 8, 0, 50)
  const seed = configNumberWithin(section, 'seed', 0, -MOST_SEED, MOST_SEED) || seedOf(idPrefix)
  const upper = jitteredBoundary(top, cy, cx, seed, amplitude, { ...VERTICAL, pinned: 'end' })
  const west = jitteredBoundary(left, cx, cy, seed + 100, amplitude, { ...HORIZONTAL, pinned: 'end' })
  const east = jitteredBoundary(cx, right, cy, seed + 200, amplitude, { ...HORIZONTAL, pinned: 'start' })
  const cliff = cliffPoints(cx, cy, bottom, 0.03 * (right - left))

  const outlines = new Map([
    [
      'complex',
      path`M${left},${top}L` + firstPoint(upper) + boundaryCurveText(upper) + reversedCurveText(west),
    ],
    [
      'complicated',
      `M${firstPoint(upper)}${path`L${right},${top}L`}${lastPoint(east)}${reversedCurveText(east)}${reversedCurveText(upper)}`,
    ],
    [
      'chaotic',
      `M${firstPoint(west)}${boundaryCurveText(west)}${boundaryCurveText(cliff)}${path`L${left},${bottom}`}`,
    ],
    [
      'clear',
      `M${firstPoint(east)}${boundaryCurveText(east)}${path`L${right},${bottom}L`}${lastPoint(cliff)}${reversedCurveText(cliff)}`,
    ],
  ])
  const region = ({ name, slot }: Domain, data: string, attrs: string) =>
    `<path class="kiva-cynefin-region" data-id="${name}" d="${data}" fill="${seriesColor(slot)}"${attrs}/>`
  const regions = GRID.map(domain => region(domain, `${outlines.get(domain.name)}Z`, ' fill-opacity="0.14"'))
  const lines = [upper, west, east].map(boundary => `<path d="${boundaryPathText(boundary)}"/>`)
  const cliffAttrs = 'stroke="var(--_l)" stroke-width="2" stroke-dasharray="none" stroke-linecap="round"'
  const ellipse = ellipsePathText(cx, cy, rx, ry)
  const rim = ' fill-opacity="0.18" stroke="var(--_b)" stroke-dasharray="4 2"'
  return [
    `<g class="kiva-cynefin-regions">${regions.join('')}</g>`,
    `<g class="kiva-cynefin-boundaries" fill="none" stroke="var(--_b)" stroke-dasharray="6 3">${lines.join('')}`,
    `<path class="kiva-cynefin-cliff" d="${boundaryPathText(cliff)}" ${cliffAttrs}/></g>`,
    `<path d="${ellipse}" fill="var(--_bg)"/>`,
    region(CONFUSION, ellipse, rim),
  ].join('')
}
