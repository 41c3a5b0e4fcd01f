// Finds what a person would: words, labels and fields that are on the display.
import type { Host } from '../host.ts'
import { textOf } from '../views/text.ts'
import { isCovered, isInput, isText, propsOf, type ViewNode } from '../views/view.ts'
import type { Place } from '../views/viewTree.ts'

/** Words as they stand there, a label, a field's placeholder, or the name that the sources give a view. */
export type Wanted = string | RegExp

export class Eyes {
  private readonly host: Host

  constructor(host: Host) {
    this.host = host
  }

  /** The topmost such view, a text rather than what is only called so. */
  find(wanted: Wanted): ViewNode | null {
    const seen = this.host.views.all().filter(node => this.isCalled(node, wanted) && this.isShown(node))
    return seen.findLast(isText) ?? seen.at(-1) ?? null
  }

  field(wanted: Wanted): ViewNode | null {
    const fields = this.host.views.all().filter(isInput)
    return fields.findLast(node => this.isCalled(node, wanted) && this.isShown(node)) ?? null
  }

  /** The value that is read with the topmost view of this label. */
  valueOf(label: string): string {
    const labelled = this.host.views.all().filter(({ props }) => props.accessibilityLabel === label)
    return labelled.findLast(({ props }) => props.accessible)?.family.spokenValue ?? ''
  }

  texts(): string[] {
    const shown = this.host.views.all().filter(node => isText(node) && this.isShown(node))
    return shown.map(textOf).filter(Boolean)
  }

  isShown(node: ViewNode): boolean {
    for (let at = node.family; at.parent; at = at.parent) {
      if (!at.node || isCovered(at)) return false
      const { display, opacity } = propsOf(at.node)
      if (display === 'none' || opacity === 0) return false
    }
    const { device, views } = this.host
    const place = views.place(node)
    return (
      place !== null && overlaps(place, { x: 0, y: 0, width: device.screen.width, height: views.uncovered })
    )
  }

  private isCalled(node: ViewNode, wanted: Wanted): boolean {
    const { accessibilityLabel, placeholder, testID, nativeID } = node.props
    const words = isText(node) ? textOf(node) : accessibilityLabel
    if (wanted instanceof RegExp) return typeof words === 'string' && wanted.test(words)
    return [words, placeholder, testID, nativeID].includes(wanted)
  }
}

type Area = Pick<Place, 'x' | 'y' | 'width' | 'height'>

const overlaps = (a: Area, b: Area) =>
  a.width > 0 &&
  a.height > 0 &&
  a.x < b.x + b.width &&
  a.x + a.width > b.x &&
  a.y < b.y + b.height &&
  a.y + a.height > b.y
