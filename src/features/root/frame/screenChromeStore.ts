// Stores what each page wants the frame to show, such as its header and composer. If several pages use the same part of
// the frame, only the latest registration is stored.

import {
  DEFAULT_HEADER_STRIP_HEIGHT,
  type ScreenChromeLayoutInput,
} from '@/features/shell/frame/headerAndFooterLayout'
import {
  isChromeShallowEqual,
  type ScreenChrome,
  type ScreenChromeRegistry,
} from '@/features/shell/frame/screenChrome'
import { createListeners } from '@/ui/listeners'

interface StoredChrome {
  sceneKey: string
  chrome: ScreenChrome
  layoutInput: ScreenChromeLayoutInput
}

export interface ScreenChromeStore extends ScreenChromeRegistry {
  subscribe: (listener: () => void) => () => void
  all: () => readonly StoredChrome[]
  /**
   * Returns what the frame needs to calculate the room for a page, or null if the page hasn't registered anything. The
   * object stays the same until its content changes.
   */
  layoutInputOf: (sceneKey: string) => ScreenChromeLayoutInput | null
}

export const HOME_SCENE_KEY = '/'

/**
 * Assumed until the home page has rendered. The frame can already reserve the right room, so the app starts with one
 * render instead of two.
 */
const EXPECTED_HOME_LAYOUT_INPUT: ScreenChromeLayoutInput = {
  hasComposer: true,
  belowHeight: null,
  belowPasses: false,
}

/**
 * `getTabForScene` returns the tab page to which a scene belongs. Of the scenes of a tab, only the one that registered
 * last is stored.
 */
export function createScreenChromeStore(getTabForScene: (sceneKey: string) => string): ScreenChromeStore {
  const { subscribe, notify } = createListeners()
  let stored: readonly StoredChrome[] = []

  /**
   * Stores what a page wants the frame to show, and returns whether anything has changed. Without a change, the stored
   * object stays the same, so a screen that rerenders doesn't rerender the frame.
   */
  function update(sceneKey: string, chrome: ScreenChrome): boolean {
    const current = stored.find(each => getTabForScene(each.sceneKey) === getTabForScene(sceneKey))
    if (current?.sceneKey === sceneKey && isChromeShallowEqual(current.chrome, chrome)) return false
    const before = current?.layoutInput ?? EXPECTED_HOME_LAYOUT_INPUT
    const now = toLayoutInput(chrome)
    const next = { sceneKey, chrome, layoutInput: isSameLayoutInput(before, now) ? before : now }
    stored = current ? stored.map(each => (each === current ? next : each)) : [...stored, next]
    return true
  }

  return {
    subscribe,
    all: () => stored,
    layoutInputOf(sceneKey) {
      if (stored.length === 0 && sceneKey === HOME_SCENE_KEY) return EXPECTED_HOME_LAYOUT_INPUT
      return stored.find(each => each.sceneKey === sceneKey)?.layoutInput ?? null
    },
    registerDuringRender(sceneKey, chrome) {
      if (stored.length === 0 && sceneKey === HOME_SCENE_KEY) update(sceneKey, chrome)
    },
    register(sceneKey, chrome) {
      if (update(sceneKey, chrome)) notify()
    },
  }
}

const toLayoutInput = ({
  composer,
  hidesTabBar,
  below,
  belowHeight,
  belowPasses = false,
}: ScreenChrome): ScreenChromeLayoutInput => ({
  hasComposer: composer !== undefined,
  hidesTabBar,
  belowHeight: below ? (belowHeight ?? DEFAULT_HEADER_STRIP_HEIGHT) : null,
  belowPasses,
})

const isSameLayoutInput = (one: ScreenChromeLayoutInput, other: ScreenChromeLayoutInput) =>
  one.hasComposer === other.hasComposer &&
  one.hidesTabBar === other.hidesTabBar &&
  one.belowHeight === other.belowHeight &&
  one.belowPasses === other.belowPasses
