// A view in React Native's renderer. Each change of props or children creates a new node, and all nodes of one view
// share a `NativeView`.
import type { JsEngineValue } from '../engine/jsEngine.ts'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface NativeView {
  tag: number
  viewName: string
  /** Identifies the view in events that are sent to the app. */
  instanceHandle: JsEngineValue
  parent: NativeView | null
  /** The view's current node. Null before the view is added and after it is removed. */
  node: ViewTreeNode | null
  layout: Rect | null
  hasNewLayout: boolean
  /** Props that worklets set directly, without React. */
  animatedProps: NativeViewProps
  /** The value that VoiceOver or TalkBack reads after the view's label. */
  accessibilityValueText: string
  /** How many times the user has edited the text. */
  editCount: number
}

export type NativeViewProps = Record<string, JsEngineValue>

export interface ViewTreeNode {
  view: NativeView
  props: NativeViewProps
  children: ViewTreeNode[]
}

export const isTextView = ({ view }: ViewTreeNode) =>
  /^(RCTText|Paragraph|RCTSelectableText)$/.test(view.viewName)
export const isTextInputView = ({ view }: ViewTreeNode) => view.viewName.includes('TextInput')
/** Whether the view opens a window of its own, above everything else. */
export const isOverlayWindow = ({ viewName }: NativeView) => /ModalHostView|FullWindowOverlay/.test(viewName)

/** Whether the view is a screen in a navigation stack. */
export const isNavigationScreen = ({ viewName }: NativeView) => /^RNS(Modal)?Screen$/.test(viewName)
/**
 * Whether iOS presents this screen modally. React Native then measures positions inside it from the screen's own
 * corner.
 */
export const isModalScreen = ({ viewName }: NativeView) => viewName === 'RNSModalScreen'
/** Whether iOS shows the screen as a card, which leaves the top edge of the previous screen visible. */
export const isPageSheet = ({ view, props }: ViewTreeNode) =>
  isModalScreen(view) && props.stackPresentation === 'modal'

export const propsWithAnimations = ({ view, props }: ViewTreeNode): NativeViewProps => ({
  ...props,
  ...view.animatedProps,
})

/**
 * Whether another screen in the same stack hides this one. Transparent screens don't hide it. Returns false for a view
 * that isn't a screen.
 */
export function isScreenCovered(screen: NativeView): boolean {
  const stack = screen.parent?.node
  if (stack?.view.viewName !== 'RNSScreenStack') return false
  const above = stack.children.slice(stack.children.findIndex(({ view }) => view === screen) + 1)
  return above.some(({ props }) => !/^transparent|^containedTransparent/.test(props.stackPresentation ?? ''))
}

/** Names of the components that rendered a view, innermost first. They show where to look in the source code. */
export function formatComponentStack({ instanceHandle }: NativeView): string {
  const names: string[] = []
  for (let fiber = instanceHandle; fiber && names.length < 4; fiber = fiber.return) {
    const { type } = fiber
    const name = type?.displayName ?? type?.name ?? type?.render?.name ?? type?.type?.name
    if (name && !/^(View|Text|ScrollView|Animated.*|Provider|Consumer)$/.test(name) && names.at(-1) !== name)
      names.push(name)
  }
  return names.join(', in ')
}
