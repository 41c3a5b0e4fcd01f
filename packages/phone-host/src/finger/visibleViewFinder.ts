// Finds views as a user would: by texts, labels and input fields that are visible on the display.
import type { SimulatedAppHost } from '../appHost.ts'
import type { ViewBoundsOnDisplay } from '../views/nativeViewTree.ts'
import { textOfView } from '../views/text.ts'
import {
  isScreenCovered,
  isTextInputView,
  isTextView,
  propsWithAnimations,
  type ViewTreeNode,
} from '../views/view.ts'

/**
 * Finds a view by its text or accessibility label. A string must equal the complete text. It also matches the
 * placeholder, `testID` or `nativeID` of a view.
 */
export type ViewTextMatcher = string | RegExp

export class VisibleViewFinder {
  private readonly host: SimulatedAppHost

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /** Returns the topmost matching view. Texts take precedence over views that only have a matching label. */
  findView(target: ViewTextMatcher): ViewTreeNode | null {
    const matches = this.host.views
      .allMountedNodes()
      .filter(node => this.matchesTarget(node, target) && this.isVisible(node))
    return matches.findLast(isTextView) ?? matches.at(-1) ?? null
  }

  findTextField(target: ViewTextMatcher): ViewTreeNode | null {
    const fields = this.host.views.allMountedNodes().filter(isTextInputView)
    return fields.findLast(node => this.matchesTarget(node, target) && this.isVisible(node)) ?? null
  }

  /** Returns the accessibility value of the topmost view with this label. Screen readers read it after the label. */
  accessibilityValueOf(label: string): string {
    const labeled = this.host.views
      .allMountedNodes()
      .filter(({ props }) => props.accessibilityLabel === label)
    return labeled.findLast(({ props }) => props.accessible)?.view.accessibilityValueText ?? ''
  }

  visibleTexts(): string[] {
    const textViews = this.host.views
      .allMountedNodes()
      .filter(node => isTextView(node) && this.isVisible(node))
    return textViews.map(textOfView).filter(Boolean)
  }

  /**
   * Whether any part of the view is on the display. Checks whether another screen or the keyboard covers the view, but
   * ignores other views in front of it.
   */
  isVisible(node: ViewTreeNode): boolean {
    for (let at = node.view; at.parent; at = at.parent) {
      if (!at.node || isScreenCovered(at)) return false
      const { display, opacity } = propsWithAnimations(at.node)
      if (display === 'none' || opacity === 0) return false
    }
    const { device, views } = this.host
    const bounds = views.boundsOnDisplay(node)
    return (
      bounds !== null &&
      overlaps(bounds, { x: 0, y: 0, width: device.screen.width, height: views.heightAboveKeyboard })
    )
  }

  private matchesTarget(node: ViewTreeNode, target: ViewTextMatcher): boolean {
    const { accessibilityLabel, placeholder, testID, nativeID } = node.props
    const text = isTextView(node) ? textOfView(node) : accessibilityLabel
    if (target instanceof RegExp) return typeof text === 'string' && target.test(text)
    return [text, placeholder, testID, nativeID].includes(target)
  }
}

type Rect = Pick<ViewBoundsOnDisplay, 'x' | 'y' | 'width' | 'height'>

const overlaps = (a: Rect, b: Rect) =>
  a.width > 0 &&
  a.height > 0 &&
  a.x < b.x + b.width &&
  a.x + a.width > b.x &&
  a.y < b.y + b.height &&
  a.y + a.height > b.y
