// Draws the figure of an actor around (0, 0), in one of four variants. Each is at most 60 pixels high.
import type { IconResolver } from '../../contract/options.ts'
import { withCornerRadius } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, pathElement, unfilledPathElement } from '../../shapes/shapeSvgElements.ts'
import { styleWithoutFill } from '../../svg/shapeAndTextStyles.ts'
import { writeIconSvg } from '../../text/writeLabel.ts'
import type { UsecaseBox } from './measureUsecase.ts'

const BODY_ATTRS = ' fill="var(--_s)" stroke="var(--_b)"'
const HOLLOW_ATTRS = ' fill="var(--_bg)" stroke="var(--_b)"'
const HOLLOW_BODY_PATH = 'M-20,-9H20V0H5.5L20,15.5L12,25.5L0,12L-12,25.5L-20,15.5L-5.5,0H-20Z'
/**
 * The head is two half-circle arcs between y -30 and y -8, because a single arc can't describe a
 * full circle. The second subpath is the closed bust, which reaches down to y 30.
 */
const AWESOME_PATH =
  'M0,-30A11,11 0 1 1 0,-8A11,11 0 1 1 0,-30ZM-20,25C-20,9 -12,-3 0,-3C12,-3 20,9 20,25C20,28 18,30 15,30H-15C-18,30 -20,28 -20,25Z'
const LIMBS_PATH = 'M0,-12V10M-14,-3H14M0,10L-12,30M0,10L12,30'

export function usecaseActorFigure({ node, style }: UsecaseBox, icons?: IconResolver): string {
  const { shape } = style
  const ink = style.ink ?? 'var(--_b)'
  const lineAttrs = ` stroke="${ink}"${styleWithoutFill(style).line}`
  // The default values match the head circle of the stick figure in the last branch, so that
  // circle and these numbers must change together.
  let [radius, headY] = [9, -21]
  let figure: string
  if (node.actorType === 'hollow') {
    radius = 8
    figure = `<circle cy="-21" r="8"${HOLLOW_ATTRS}${shape}/>${pathElement(HOLLOW_BODY_PATH, `${HOLLOW_ATTRS} stroke-linejoin="round"${shape}`)}`
  } else if (node.actorType === 'awesome') figure = pathElement(AWESOME_PATH, ` fill="${ink}"${shape}`)
  else if (node.actorType === 'icon') {
    // This variant has a frame instead of a head. Radius 12 around y -14 puts the business mark at
    // about (1.44,-2.12) to (11.04,-18.68), inside the frame.
    radius = 12
    headY = -14
    const frame = `<rect x="-22" y="-26" width="44" height="44"${BODY_ATTRS}${withCornerRadius(shape)}/>`
    figure = frame + writeIconSvg(node.icon ?? '', -14, -18, 28, icons)
  } else figure = `<circle cy="-21" r="9"${BODY_ATTRS}${shape}/>${unfilledPathElement(LIMBS_PATH, lineAttrs)}`
  return node.business ? figure + writeBusinessMark(radius, headY, lineAttrs) : figure
}

/** The diagonal stroke through the head that marks a business actor. */
function writeBusinessMark(radius: number, headY: number, lineAttrs: string): string {
  // Both ends lie almost exactly on the head circle, since 0.12² + 0.99² and 0.92² + 0.39² are
  // both close to 1. With radius 9 and headY -21, the stroke runs from (1.08,-12.09) to
  // (8.28,-24.51).
  const d = formatSvgNumbers`M${0.12 * radius},${headY + 0.99 * radius}L${0.92 * radius},${headY - 0.39 * radius}`
  return unfilledPathElement(d, ` class="kiva-business"${lineAttrs}`)
}
