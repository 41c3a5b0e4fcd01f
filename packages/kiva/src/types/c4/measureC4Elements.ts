// Determines the outline, the labels and the size of an element.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { cylinderLidRadius } from '../../shapes/shapeGeometry.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { C4BoxShape, C4ElementBox } from './boxes.ts'
import type { C4Shape } from './c4ModelTypes.ts'

export interface C4TextSettings {
  measurer: TextMeasurer
  fontSize: number
  /** Font size of secondary texts, such as descriptions and the labels of relations. */
  smallSize: number
}

export const DEFAULT_ELEMENT_WIDTH = 216
const MIN_HEIGHT = 64
const PADDING_X = 28
const PADDING_Y = 24
const DESCRIPTION_GAP = 4
const SIDE_CAPS_WIDTH = 36

/** Additional height for the head of a person, and for the round ends of a cylinder. */
export const PERSON_HEAD_HEIGHT = 26
const CAPS_HEIGHT = 24

const FORM_BY_NAME = new Map<string, C4BoxShape>([
  ['person', 'person'],
  ...['box', 'rounded', 'component'].map(name => [name, 'rect'] as const),
  ...['cylinder', 'database', 'db'].map(name => [name, 'cyl'] as const),
  ...['queue', 'pipe'].map(name => [name, 'h-cyl'] as const),
])

export function c4ShapeForm({ shape = '', sprite = '', tags = '', kind }: C4Shape): C4BoxShape {
  for (const name of [shape, sprite, ...tags.split(',')]) {
    const form = FORM_BY_NAME.get(name.trim().toLowerCase())
    if (form) return form
  }
  if (kind.endsWith('person')) return 'person'
  if (kind.endsWith('_db')) return 'cyl'
  return kind.endsWith('_queue') ? 'h-cyl' : 'rect'
}

export const horizontalCylinderCapWidth = (cylinderHeight: number) => Math.min(12, cylinderHeight / 4)

/** Measures an element. It is wider than `widthBudget` only if a word doesn't fit, and never narrower. */
export function c4ShapeSize(
  shape: C4Shape,
  { measurer, fontSize, smallSize }: C4TextSettings,
  widthBudget = DEFAULT_ELEMENT_WIDTH,
): C4ElementBox {
  const form = c4ShapeForm(shape)
  const padX = PADDING_X + (form === 'h-cyl' ? SIDE_CAPS_WIDTH : 0)
  const padY = PADDING_Y + (form === 'person' ? PERSON_HEAD_HEIGHT : form === 'cyl' ? CAPS_HEIGHT : 0)
  const layoutText = (text: string | undefined, size: number, style = 0) =>
    layoutLabel(text, false, measurer, size, widthBudget - padX, style)
  const labels = [
    layoutText(`«${shape.kind.replaceAll('_', ' ')}»`, smallSize - 1),
    layoutText(shape.label, fontSize, BOLD_BIT),
    layoutText(shape.techn && `[${shape.techn}]`, smallSize),
    layoutText(shape.descr, smallSize),
  ]
  const textH =
    labels.reduce((sum, { height }) => sum + height, 0) + (labels[3]!.height > 0 ? DESCRIPTION_GAP : 0)
  const textW = Math.max(...labels.map(({ width }) => width))
  const w = Math.max(widthBudget, textW + padX)
  return { shape, form, labels, textH, x: 0, y: 0, w, h: Math.max(MIN_HEIGHT, textH + padY) }
}

/** Returns the center of each label, relative to the center of the element. */
export function elementLabelCenters({ form, labels, textH, w, h }: C4ElementBox): { x: number; y: number }[] {
  const x = form === 'h-cyl' ? -horizontalCylinderCapWidth(h) / 2 : 0
  let y = -textH / 2
  if (form === 'person') y += PERSON_HEAD_HEIGHT / 2
  else if (form === 'cyl') y += cylinderLidRadius(w) / 2
  return labels.map(({ height }, index) => {
    if (index === 3) y += DESCRIPTION_GAP
    const middle = y + height / 2
    y += height
    return { x, y: middle }
  })
}
