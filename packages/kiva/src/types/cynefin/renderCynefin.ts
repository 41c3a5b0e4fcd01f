// Draws the Cynefin framework: four domains around a fifth, their items, and the transitions between them.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { readConfigNumberInRange, readConfigSection } from '../../reading/config.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import {
  boundaryCurveText,
  boundaryPathText,
  cliffPoints,
  ellipsePathText,
  formatFirstPoint,
  formatLastPoint,
  HORIZONTAL_BOUNDARY_JITTER,
  jitteredBoundary,
  randomSeedFromText,
  reversedCurveText,
  VERTICAL_BOUNDARY_JITTER,
} from './boundarySvgPaths.ts'
import { CONFUSION_DOMAIN, type CynefinDomain, OUTER_DOMAINS, writeDomainBlock } from './cynefinDomains.ts'
import { type CynefinLayout, layoutCynefin, spreadOuterDomains } from './layoutCynefin.ts'
import type { CynefinModel } from './parseCynefin.ts'
import { placeTransitions, writeTransitions } from './transitions.ts'

const TITLE_GAP = 12
/**
 * If labels need more space, the domains are moved apart in several steps. In each step, the upper and the lower half
 * become this much higher, and the framework a little wider.
 */
const SPREAD_DISTANCE = 24
const MAX_SPREAD_STEPS = 4
/** If more labels than this overlap something, moving the domains apart wouldn't help. */
const MAX_OVERLAPPING_LABELS = 3
const MAX_SEED = 1e15

export function renderCynefin(
  model: CynefinModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const heading = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  // The gap is added only if there is a title. For example, a padding of 10 and a title height of
  // 20 put the framework at 42, and without a title it starts at 10.
  const top = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  // Has to come before the size of the drawing is calculated, because moving the domains apart
  // also moves the right and bottom edges.
  const { framework, transitions } = spreadDomainsForLabels(
    layoutCynefin(model, config, settings, top),
    model,
    settings,
  )
  // A title wider than the framework widens the drawing. The title is centered in this width,
  // while the framework stays at the left padding.
  const contentWidth = Math.max(framework.right - framework.left, heading.width)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(framework.bottom + padding)
  // The order is the painting order: regions lie behind the texts of the domains, and arrows and
  // their labels come on top.
  const content = [
    renderDiagramTitle(heading, padding + contentWidth / 2, padding + heading.height / 2),
    writeRegions(framework, config, options.idPrefix),
    ...framework.blocks.map(block => writeDomainBlock(block, settings, options.icons)),
    writeTransitions(transitions, settings, options.icons),
  ].join('')
  return {
    svg: writeSvgRoot('cynefin', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Moves the domains apart until the labels of transitions have enough space. */
function spreadDomainsForLabels(
  framework: CynefinLayout,
  { transitions }: CynefinModel,
  settings: DrawingSettings,
) {
  let layout = { framework, transitions: placeTransitions(transitions, framework, settings) }
  // Labels are placed once before the loop and again after each step, so at most five times. All
  // four steps together add 96 to each half of the height, 192 in total. The loop also ends if a
  // step leaves more than three overlapping labels, and the result of that step is kept.
  for (let step = 0; step < MAX_SPREAD_STEPS; step++) {
    const { overlappingLabelCount } = layout.transitions
    if (overlappingLabelCount === 0 || overlappingLabelCount > MAX_OVERLAPPING_LABELS) break
    // This changes the centers of the existing blocks in place, so the transitions placed before
    // no longer fit and have to be placed again.
    const spreadFramework = spreadOuterDomains(layout.framework, SPREAD_DISTANCE)
    layout = {
      framework: spreadFramework,
      transitions: placeTransitions(transitions, spreadFramework, settings),
    }
  }
  return layout
}

function writeRegions(
  { left, top, right, bottom, cx, cy, rx, ry }: CynefinLayout,
  config: DiagramConfig,
  idPrefix = 'kiva',
): string {
  const section = readConfigSection(config, 'cynefin')
  const amplitude = readConfigNumberInRange(section, 'boundaryAmplitude', 8, 0, 50)
  // Because of `||`, a configured seed of 0 counts as no seed, and the seed then comes from the id
  // prefix.
  const seed =
    readConfigNumberInRange(section, 'seed', 0, -MAX_SEED, MAX_SEED) || randomSeedFromText(idPrefix)
  // The three boundaries meet at (cx, cy), so each is pinned at the end that lies there: the last
  // point of `upper` and `west`, but the first of `east`. The seed offsets of 100 and 200 give
  // each line its own jitter.
  const upper = jitteredBoundary(top, cy, cx, seed, amplitude, {
    ...VERTICAL_BOUNDARY_JITTER,
    pinned: 'end',
  })
  const west = jitteredBoundary(left, cx, cy, seed + 100, amplitude, {
    ...HORIZONTAL_BOUNDARY_JITTER,
    pinned: 'end',
  })
  const east = jitteredBoundary(cx, right, cy, seed + 200, amplitude, {
    ...HORIZONTAL_BOUNDARY_JITTER,
    pinned: 'start',
  })
  // Continues the vertical division from the middle to the bottom edge. The last argument grows
  // with the framework: a width of 640 gives 19.2.
  const cliff = cliffPoints(cx, cy, bottom, 0.03 * (right - left))

  // Neighboring regions reuse the same boundary points, one of them in reverse, so their edges
  // coincide without gaps. "complex", for instance, goes from the top left corner to the start of
  // `upper`, down to the middle, and back along `west` to the left edge. The keys have to equal
  // the names in `OUTER_DOMAINS`, because the regions are looked up by them.
  const outlines = new Map([
    [
      'complex',
      formatSvgNumbers`M${left},${top}L` +
        formatFirstPoint(upper) +
        boundaryCurveText(upper) +
        reversedCurveText(west),
    ],
    [
      'complicated',
      `M${formatFirstPoint(upper)}${formatSvgNumbers`L${right},${top}L`}${formatLastPoint(east)}${reversedCurveText(east)}${reversedCurveText(upper)}`,
    ],
    [
      'chaotic',
      `M${formatFirstPoint(west)}${boundaryCurveText(west)}${boundaryCurveText(cliff)}${formatSvgNumbers`L${left},${bottom}`}`,
    ],
    [
      'clear',
      `M${formatFirstPoint(east)}${boundaryCurveText(east)}${formatSvgNumbers`L${right},${bottom}L`}${formatLastPoint(cliff)}${reversedCurveText(cliff)}`,
    ],
  ])
  // `attrs` directly follows a closing quote, so it has to start with a space.
  const writeRegion = ({ name, colorSlot }: CynefinDomain, data: string, attrs: string) =>
    `<path class="kiva-cynefin-region" data-id="${name}" d="${data}" fill="${seriesColor(colorSlot)}"${attrs}/>`
  // The outlines are left open above; the added Z draws the last side back to the start.
  const regions = OUTER_DOMAINS.map(domain =>
    writeRegion(domain, `${outlines.get(domain.name)}Z`, ' fill-opacity="0.14"'),
  )
  const lines = [upper, west, east].map(boundary => `<path d="${boundaryPathText(boundary)}"/>`)
  // The cliff is inside the group of the dashed boundaries, so it has to override the inherited
  // color and dashes to appear as a solid line.
  const cliffAttrs = 'stroke="var(--_l)" stroke-width="2" stroke-dasharray="none" stroke-linecap="round"'
  const ellipse = ellipsePathText(cx, cy, rx, ry)
  const ellipseAttrs = ' fill-opacity="0.18" stroke="var(--_b)" stroke-dasharray="4 2"'
  // The ellipse is drawn twice. The first, opaque one hides the boundaries and the cliff, which
  // all run to the middle. The second adds the translucent color of the domain, and without the
  // first the lines would show through it.
  return [
    `<g class="kiva-cynefin-regions">${regions.join('')}</g>`,
    `<g class="kiva-cynefin-boundaries" fill="none" stroke="var(--_b)" stroke-dasharray="6 3">${lines.join('')}`,
    `<path class="kiva-cynefin-cliff" d="${boundaryPathText(cliff)}" ${cliffAttrs}/></g>`,
    `<path d="${ellipse}" fill="var(--_bg)"/>`,
    writeRegion(CONFUSION_DOMAIN, ellipse, ellipseAttrs),
  ].join('')
}
