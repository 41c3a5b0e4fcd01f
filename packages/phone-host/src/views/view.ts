// A view as the renderer makes it: new props or children make a new node of the same family.
import type { Foreign } from '../engine/engine.ts'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Family {
  tag: number
  viewName: string
  /** How the app calls the view when something happens to it. */
  instance: Foreign
  parent: Family | null
  /** Its node on the display; null before and after. */
  node: ViewNode | null
  layout: Box | null
  isNewlyPlaced: boolean
  /** Props that worklets set, past React. */
  animated: Props
  /** The value that VoiceOver or TalkBack reads after its label. */
  spokenValue: string
  /** How many times its text was changed by typing. */
  typed: number
}

export type Props = Record<string, Foreign>

export interface ViewNode {
  family: Family
  props: Props
  children: ViewNode[]
}

export const isText = ({ family }: ViewNode) =>
  /^(RCTText|Paragraph|RCTSelectableText)$/.test(family.viewName)
export const isInput = ({ family }: ViewNode) => family.viewName.includes('TextInput')
/** What stands in a window of its own, above everything before it. */
export const isWindow = ({ viewName }: Family) => /ModalHostView|FullWindowOverlay/.test(viewName)

/** What a stack holds. */
export const isPage = ({ viewName }: Family) => /^RNS(Modal)?Screen$/.test(viewName)
/** What an iPhone shows as a page of its own. React Native measures from its corner, wherever that is. */
export const isModal = ({ viewName }: Family) => viewName === 'RNSModalScreen'
/** It leaves the upper edge of the page below in sight. */
export const isCard = ({ family, props }: ViewNode) => isModal(family) && props.stackPresentation === 'modal'

export const propsOf = ({ family, props }: ViewNode): Props => ({ ...props, ...family.animated })

/** Of screens in a stack only the last can be seen, unless that one lets the others through. */
export function isCovered(screen: Family): boolean {
  const stack = screen.parent?.node
  if (stack?.family.viewName !== 'RNSScreenStack') return false
  const above = stack.children.slice(stack.children.findIndex(({ family }) => family === screen) + 1)
  return above.some(({ props }) => !/^transparent|^containedTransparent/.test(props.stackPresentation ?? ''))
}

/** The components that drew a view, innermost first: where to look in the sources. */
export function drawnBy({ instance }: Family): string {
  const names: string[] = []
  for (let fiber = instance; fiber && names.length < 4; fiber = fiber.return) {
    const { type } = fiber
    const name = type?.displayName ?? type?.name ?? type?.render?.name ?? type?.type?.name
    if (name && !/^(View|Text|ScrollView|Animated.*|Provider|Consumer)$/.test(name) && names.at(-1) !== name)
      names.push(name)
  }
  return names.join(', in ')
}
