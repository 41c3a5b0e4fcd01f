// Reports controls that VoiceOver can't reach. VoiceOver treats an accessible view as a single element, so users can't
// get to a button inside of it.
import {
  formatComponentStack,
  isTextInputView,
  isTextView,
  propsWithAnimations,
  type ViewTreeNode,
} from './view.ts'

const isControl = (node: ViewTreeNode) =>
  isTextInputView(node) || node.view.viewName.endsWith('Switch') || Boolean(node.props.onClick)

export function reportInaccessibleControls(
  nodes: readonly ViewTreeNode[],
  reportProblem: (what: string) => void,
  enclosingElement: ViewTreeNode | null = null,
): void {
  for (const node of nodes) {
    const { accessible, accessibilityElementsHidden, display } = propsWithAnimations(node)
    if (accessibilityElementsHidden || display === 'none') continue
    if (enclosingElement && accessible !== false && isControl(node)) {
      const [inner, outer] = [formatComponentStack(node.view), formatComponentStack(enclosingElement.view)]
      reportProblem(
        `VoiceOver can't get to what is drawn by ${inner}: one element holds it, drawn by ${outer}`,
      )
    }
    // An accessible text doesn't hide the links inside of it: VoiceOver finds them.
    const isElement = accessible && !isTextView(node)
    reportInaccessibleControls(node.children, reportProblem, enclosingElement ?? (isElement ? node : null))
  }
}
