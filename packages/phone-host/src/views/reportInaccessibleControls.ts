// What VoiceOver can't get to: an accessible view is one element, and what could be pressed in it isn't there for it.
import {
  describeRenderingComponents,
  isTextInputView,
  isTextView,
  propsWithAnimations,
  type ViewNode,
} from './view.ts'

const isPressable = (node: ViewNode) =>
  isTextInputView(node) || node.family.viewName.endsWith('Switch') || Boolean(node.props.onClick)

export function reportInaccessibleControls(
  nodes: readonly ViewNode[],
  reportProblem: (what: string) => void,
  enclosingElement: ViewNode | null = null,
): void {
  for (const node of nodes) {
    const { accessible, accessibilityElementsHidden, display } = propsWithAnimations(node)
    if (accessibilityElementsHidden || display === 'none') continue
    if (enclosingElement && accessible !== false && isPressable(node)) {
      const [inner, outer] = [
        describeRenderingComponents(node.family),
        describeRenderingComponents(enclosingElement.family),
      ]
      reportProblem(
        `VoiceOver can't get to what is drawn by ${inner}: one element holds it, drawn by ${outer}`,
      )
    }
    // A text tells of the links in it.
    const isElement = accessible && !isTextView(node)
    reportInaccessibleControls(node.children, reportProblem, enclosingElement ?? (isElement ? node : null))
  }
}
