// What a focused screen hands the frame: its header, and the composer that is docked below it.
import { useIsFocused } from 'expo-router'
import { createContext, type ReactElement, type ReactNode, useContext, useLayoutEffect } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import type { IconName } from '@/ui/icons/Icon'
import { PageNoticeContext } from '@/ui/navigation/pageNotice'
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
 * `pill`, `center`, `action`, `trailing`, `below` and `composer` are compared by identity: a screen that makes
 * them anew on every drawing redraws the frame each time.
 */
export interface ScreenChrome {
  title?: string
  subtitle?: string
  /** A glass pill in place of the title. */
  pill?: HeaderPill
  /** In place of both. */
  center?: ReactElement
  /** Screens with the same key share their title and trailing pieces. */
  headerKey?: string
  /** The menu button unless given. */
  leading?: HeaderAction
  busy?: boolean
  action?: HeaderAction
  /** In place of `action`. */
  trailing?: ReactElement
  /** A strip under the header row. Unless given, what every page says there; null for none. */
  below?: ReactElement | null
  belowHeight?: number
  /** The strip soon goes again: it stands close to the header, and nothing moves for it. */
  belowPasses?: boolean
  composer?: ReactElement
  /** What waits above the composer needs its room. */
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

/** The frame, as a screen sees it. */
export interface ScreenChromeRegistry {
  /** While the home is drawn for the first time: the frame draws its pieces after it, in the same go, and isn't told. */
  registerDuringRender: (sceneKey: string, chrome: ScreenChrome) => void
  register: (sceneKey: string, chrome: ScreenChrome) => void
}

export const ScreenChromeContext = createContext<ScreenChromeRegistry>({
  registerDuringRender() {},
  register() {},
})

/** Wraps a screen's content; what it is given shows in the frame while the screen is focused. */
export function SessionScreen({ children, ...ownChrome }: ScreenChrome & { children?: ReactNode }) {
  const notice = useContext(PageNoticeContext)
  const chrome =
    ownChrome.below === undefined && notice
      ? { ...ownChrome, below: notice.element, belowHeight: notice.height }
      : ownChrome
  const frame = useContext(ScreenChromeContext)
  const sceneKey = useSceneKey()
  const focused = useIsFocused()
  if (focused) frame.registerDuringRender(sceneKey, chrome)
  // In the layout pass, so that the first painted frame already has its header. The frame ignores equal chrome.
  useLayoutEffect(() => {
    if (focused) frame.register(sceneKey, chrome)
  })
  return children
}
