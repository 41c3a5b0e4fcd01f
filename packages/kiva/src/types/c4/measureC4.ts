// The outline, the texts and the size of an element.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { rimOf } from '../../shapes/entry.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { C4ElementBox, C4Form } from './boxes.ts'
import type { C4Shape } from './records.ts'

export interface TextSizes {
  measurer: TextMeasurer
  fontSize: number
  smallSize: number
}

export const ELEMENT_WIDTH = 216
const LEAST_HEIGHT = 64
const PAD_X = 28
const PAD_Y = 24
/**
 * `c4ShapeSize` includes this gap in the text height and `textPlaces` applies it again, so both
 * have to use it under matching conditions.
 */
const ABOVE_DESCRIPTION = 4
const SIDE_CAPS = 36

/** What a person's head takes above the body, and a cylinder's caps. */
export const PERSON_HEAD = 26
const CAPS = 24

/**
 * Names have to be in lower case, because `c4ShapeForm` converts what it looks up.
 */
const FORMS = new Map<string, C4Form>([
  ['person', 'person'],
  ...['box', 'rounded', 'component'].map(name => [name, 'rect'] as const),
  ...['cylinder', 'database', 'db'].map(name => [name, 'cyl'] as const),
  ...['queue', 'pipe'].map(name => [name, 'h-cyl'] as const),
])

export function c4ShapeForm({ shape = '', sprite = '', tags = '', kind }: C4Shape): C4Form {
  // The first known name wins: the shape, then the sprite, then the tags from left to right. The
  // tags "core, DB" give "cyl", whatever the kind is. Unknown names are passed over.
  for (const name of [shape, sprite, ...tags.split(',')]) {
    const form = FORMS.get(name.trim().toLowerCase())
    if (form) return form
  }
  if (kind.endsWith('person')) return 'person'
  if (kind.endsWith('_db')) return 'cyl'
  return kind.endsWith('_queue') ? 'h-cyl' : 'rect'
}

/** How far the round ends of a lying cylinder reach in. */
export const sideCapOf = (h: number) => Math.min(12, h / 4)

export function c4ShapeSize(
  shape: C4Shape,
  { measurer, fontSize, smallSize }: TextSizes,
  widthBudget = ELEMENT_WIDTH,
): C4ElementBox {
  const form = c4ShapeForm(shape)
  // The padding also narrows the texts: at the default width they wrap at 188, but at 152 in a
  // lying cylinder.
  const padX = PAD_X + (form === 'h-cyl' ? SIDE_CAPS : 0)
  const padY = PAD_Y + (form === 'person' ? PERSON_HEAD : form === 'cyl' ? CAPS : 0)
  const label = (text: string | undefined, size: number, style = 0) =>
    layoutLabel(text, false, measurer, size, widthBudget - padX, style)
  const labels = [
    label(`«${shape.kind.replaceAll('_', ' ')}»`, smallSize - 1),
    label(shape.label, fontSize, BOLD),
    label(shape.techn && `[${shape.techn}]`, smallSize),
    label(shape.descr, smallSize),
  ]
  const textH =
    labels.reduce((sum, { height }) => sum + height, 0) + (labels[3]!.height > 0 ? ABOVE_DESCRIPTION : 0)
  const textW = Math.max(...labels.map(({ width }) => width))
  // Text that is still too wide after wrapping widens the element: a width of 200 plus a padding
  // of 28 gives 228 instead of 216.
  const w = Math.max(widthBudget, textW + padX)
  return { shape, form, labels, textH, x: 0, y: 0, w, h: Math.max(LEAST_HEIGHT, textH + padY) }
}

/** Where the middle of each text stands, from the middle of the element. */
export function textPlaces({ form, labels, textH, w, h }: C4ElementBox): { x: number; y: number }[] {
  // Shifts the texts left by half a cap: by 5 at a height of 40, and by at most 6.
  const x = form === 'h-cyl' ? -sideCapOf(h) / 2 : 0
  let y = -textH / 2
  // Moves the texts down by half of the head, 13, which centers them in the body below it.
  if (form === 'person') y += PERSON_HEAD / 2
  else if (form === 'cyl') y += rimOf(w) / 2
  return labels.map(({ height }, index) => {
    // Index 3 is the description, so the order of `labels` in `c4ShapeSize` matters. In a
    // rectangle with heights 12, 18, 14 and 22, `textH` is 70 and the middles are at -29, -14, 2
    // and 24.
    if (index === 3) y += ABOVE_DESCRIPTION
    const middle = y + height / 2
    y += height
    return { x, y: middle }
  })
}
