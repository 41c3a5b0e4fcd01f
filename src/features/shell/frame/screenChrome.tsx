// What the focused screen passes to the frame: its header, and the composer docked at the bottom.
import { useIsFocused } from 'expo-router'
import { createContext, type ReactElement, type ReactNode, useContext, useLayoutEffect } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import type { IconName } from '@/ui/icons/Icon'
import { ConnectionNoticeContext } from '@/ui/navigation/connectionNotice'
import { useSceneKey } from './useSceneKey'

export interface HeaderAction {
  icon: IconName
  label: string
  onPress: () => void
}

export interface HeaderPill {
  icon?: ReactElement
  label: string
  subtitle?: string
  chevron?: boolean
  onPress?: () => void
  accessibilityLabel?: string
}

/**
 * What a screen wants the frame to show, such as its header and composer. Pass the same elements and objects on each
 * render, because new ones render the frame again.
 */
export interface ScreenChrome {
  title?: string
  subtitle?: string
  /** Shown as a glass pill instead of the title. */
  pill?: HeaderPill
  /** Shown instead of the title and the pill. */
  center?: ReactElement
  /** Screens with the same key share their title and trailing elements. */
  headerKey?: string
  /** Default: the button that opens the drawer. */
  leading?: HeaderAction
  busy?: boolean
  action?: HeaderAction
  /** Shown instead of `action`. */
  trailing?: ReactElement
  /** Strip under the header. Default: the connection notice, if there is one. Null for no strip. */
  below?: ReactElement | null
  belowHeight?: number
  /** True if the strip is shown only for a short time. It doesn't move the content then. */
  belowPasses?: boolean
  composer?: ReactElement
  /** Hides the tab bar, to make room for a question or request above the composer. */
  hidesTabBar?: boolean
  dockStyle?: StyleProp<ViewStyle>
}

const COMPARED_FIELDS = [
  'title',
  'subtitle',
  'pill',
  'center',
  'headerKey',
  'busy',
  'action',
  'trailing',
  'below',
  'belowHeight',
  'belowPasses',
  'composer',
  'hidesTabBar',
  'dockStyle',
] as const satisfies readonly (keyof ScreenChrome)[]

export function isChromeShallowEqual(one: ScreenChrome, other: ScreenChrome): boolean {
  return (
    COMPARED_FIELDS.every(field => one[field] === other[field]) &&
    one.leading?.icon === other.leading?.icon &&
    one.leading?.label === other.leading?.label &&
    one.leading?.onPress === other.leading?.onPress
  )
}

/** Functions with which screens register their chrome (header and composer) with the frame. */
export interface ScreenChromeRegistry {
  /**
   * Called on every render of the focused screen, but only has an effect on the first render of the home screen. The
   * frame can then show its header and composer in the same pass.
   */
  registerDuringRender: (sceneKey: string, chrome: ScreenChrome) => void
  register: (sceneKey: string, chrome: ScreenChrome) => void
}

export const ScreenChromeContext = createContext<ScreenChromeRegistry>({
  registerDuringRender() {},
  register() {},
})

/** Wraps the content of a screen. The frame shows the given chrome while the screen is focused. */
export function SessionScreen({ children, ...ownChrome }: ScreenChrome & { children?: ReactNode }) {
  const notice = useContext(ConnectionNoticeContext)
  const chrome =
    ownChrome.below === undefined && notice
      ? { ...ownChrome, below: notice.element, belowHeight: notice.height }
      : ownChrome
  const frame = useContext(ScreenChromeContext)
  const sceneKey = useSceneKey()
  const focused = useIsFocused()
  if (focused) frame.registerDuringRender(sceneKey, chrome)
  // Register in a layout effect, so that the header is already visible at the first paint. The session frame ignores
  // the call if nothing has changed.
  useLayoutEffect(() => {
    if (focused) frame.register(sceneKey, chrome)
  })
  return children
}
