// What the pages have handed the frame, the latest of each part of it.

import {
  DEFAULT_HEADER_NOTICE_HEIGHT,
  type ScreenChromeLayoutInput,
} from '@/features/shell/frame/frameLayout'
import {
  isChromeShallowEqual,
  type ScreenChrome,
  type ScreenChromeRegistry,
} from '@/features/shell/frame/screenChrome'
import { createListeners } from '@/ui/listeners'

interface StoredChrome {
  sceneKey: string
  chrome: ScreenChrome
  facts: ScreenChromeLayoutInput
}

export interface ScreenChromeStore extends ScreenChromeRegistry {
  subscribe: (listener: () => void) => () => void
  all: () => readonly StoredChrome[]
  /** What the room in the frame follows from: the same object until it changes. Null for who has handed over nothing. */
  factsOf: (sceneKey: string) => ScreenChromeLayoutInput | null
}

export const HOME_SCENE_KEY = '/'

/** The frame measures its room before the home is drawn: the app then begins with one drawing instead of two. */
const EXPECTED_HOME_FACTS: ScreenChromeLayoutInput = {
  hasComposer: true,
  belowHeight: null,
  belowPasses: false,
}

/** `getFramePartKey` tells to which part of the frame a scene belongs. */
export function createScreenChromeStore(getFramePartKey: (sceneKey: string) => string): ScreenChromeStore {
  const { subscribe, notify } = createListeners()
  let stored: readonly StoredChrome[] = []

  /** Equal chrome keeps the held object: a screen that redraws costs the frame nothing. */
  function update(sceneKey: string, chrome: ScreenChrome): boolean {
    const current = stored.find(each => getFramePartKey(each.sceneKey) === getFramePartKey(sceneKey))
    if (current?.sceneKey === sceneKey && isChromeShallowEqual(current.chrome, chrome)) return false
    const before = current?.facts ?? EXPECTED_HOME_FACTS
    const now = factsFrom(chrome)
    const next = { sceneKey, chrome, facts: sameFacts(before, now) ? before : now }
    stored = current ? stored.map(each => (each === current ? next : each)) : [...stored, next]
    return true
  }

  return {
    subscribe,
    all: () => stored,
    factsOf(sceneKey) {
      if (stored.length === 0 && sceneKey === HOME_SCENE_KEY) return EXPECTED_HOME_FACTS
      return stored.find(each => each.sceneKey === sceneKey)?.facts ?? null
    },
    registerDuringRender(sceneKey, chrome) {
      if (stored.length === 0 && sceneKey === HOME_SCENE_KEY) update(sceneKey, chrome)
    },
    register(sceneKey, chrome) {
      if (update(sceneKey, chrome)) notify()
    },
  }
}

const factsFrom = ({
  composer,
  hidesTabBar,
  below,
  belowHeight,
  belowPasses = false,
}: ScreenChrome): ScreenChromeLayoutInput => ({
  hasComposer: composer !== undefined,
  hidesTabBar,
  belowHeight: below ? (belowHeight ?? DEFAULT_HEADER_NOTICE_HEIGHT) : null,
  belowPasses,
})

const sameFacts = (one: ScreenChromeLayoutInput, other: ScreenChromeLayoutInput) =>
  one.hasComposer === other.hasComposer &&
  one.hidesTabBar === other.hidesTabBar &&
  one.belowHeight === other.belowHeight &&
  one.belowPasses === other.belowPasses
