// What VoiceOver can't get to: an accessible view is one element, and what could be pressed in it isn't there for it.
import { drawnBy, isInput, isText, propsOf, type ViewNode } from './view.ts'

const isPressable = (node: ViewNode) =>
  isInput(node) || node.family.viewName.endsWith('Switch') || Boolean(node.props.onClick)

export function findBuried(
  nodes: readonly ViewNode[],
  complain: (what: string) => void,
  element: ViewNode | null = null,
): void {
  for (const node of nodes) {
    const { accessible, accessibilityElementsHidden, display } = propsOf(node)
    if (accessibilityElementsHidden || display === 'none') continue
    if (element && accessible !== false && isPressable(node)) {
      const [inner, outer] = [drawnBy(node.family), drawnBy(element.family)]
      complain(`VoiceOver can't get to what is drawn by ${inner}: one element holds it, drawn by ${outer}`)
    }
    // A text tells of the links in it.
    const isOne = accessible && !isText(node)
    findBuried(node.children, complain, element ?? (isOne ? node : null))
  }
}
