// A view as the renderer makes it: new props or children make a new node of the same family.
import type { AppEngineValue } from '../engine/jsEngine.ts'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface ViewFamily {
  tag: number
  viewName: string
  /** How the app calls the view when something happens to it. */
  instanceHandle: AppEngineValue
  parent: ViewFamily | null
  /** Its node on the display; null before and after. */
  node: ViewNode | null
  layout: Rect | null
  hasNewLayout: boolean
  /** Props that worklets set, past React. */
  animatedProps: ViewProps
  /** The value that VoiceOver or TalkBack reads after its label. */
  spokenValue: string
  /** How many times its text was changed by typing. */
  editCount: number
}

export type ViewProps = Record<string, AppEngineValue>

export interface ViewNode {
  family: ViewFamily
  props: ViewProps
  children: ViewNode[]
}

export const isTextView = ({ family }: ViewNode) =>
  /^(RCTText|Paragraph|RCTSelectableText)$/.test(family.viewName)
export const isTextInputView = ({ family }: ViewNode) => family.viewName.includes('TextInput')
/** What stands in a window of its own, above everything before it. */
export const isOverlayWindow = ({ viewName }: ViewFamily) => /ModalHostView|FullWindowOverlay/.test(viewName)

/** What a stack holds. */
export const isNavigationScreen = ({ viewName }: ViewFamily) => /^RNS(Modal)?Screen$/.test(viewName)
/** What an iPhone shows as a page of its own. React Native measures from its corner, wherever that is. */
export const isModalScreen = ({ viewName }: ViewFamily) => viewName === 'RNSModalScreen'
/** It leaves the upper edge of the page below in sight. */
export const isPageSheet = ({ family, props }: ViewNode) =>
  isModalScreen(family) && props.stackPresentation === 'modal'

export const propsWithAnimations = ({ family, props }: ViewNode): ViewProps => ({
  ...props,
  ...family.animatedProps,
})

/** Of screens in a stack only the last can be seen, unless that one lets the others through. */
export function isScreenCovered(screen: ViewFamily): boolean {
  const stack = screen.parent?.node
  if (stack?.family.viewName !== 'RNSScreenStack') return false
  const above = stack.children.slice(stack.children.findIndex(({ family }) => family === screen) + 1)
  return above.some(({ props }) => !/^transparent|^containedTransparent/.test(props.stackPresentation ?? ''))
}

/** The components that drew a view, innermost first: where to look in the sources. */
export function describeRenderingComponents({ instanceHandle }: ViewFamily): string {
  const names: string[] = []
  for (let fiber = instanceHandle; fiber && names.length < 4; fiber = fiber.return) {
    const { type } = fiber
    const name = type?.displayName ?? type?.name ?? type?.render?.name ?? type?.type?.name
    if (name && !/^(View|Text|ScrollView|Animated.*|Provider|Consumer)$/.test(name) && names.at(-1) !== name)
      names.push(name)
  }
  return names.join(', in ')
}
