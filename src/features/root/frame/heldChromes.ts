// What the pages have handed the frame, the latest of each part of it.

import { type ChromeFacts, DEFAULT_STRIP_HEIGHT } from '@/features/shell/frame/layoutRules'
import {
  type ChromeTaker,
  isChromeShallowEqual,
  type ScreenChrome,
} from '@/features/shell/frame/screenChrome'
import { createListeners } from '@/ui/listeners'

interface HeldChrome {
  sceneKey: string
  chrome: ScreenChrome
  facts: ChromeFacts
}

export interface HeldChromes extends ChromeTaker {
  subscribe: (listener: () => void) => () => void
  all: () => readonly HeldChrome[]
  /** What the room in the frame follows from: the same object until it changes. Null for who has handed over nothing. */
  factsOf: (sceneKey: string) => ChromeFacts | null
}

export const HOME_SCENE = '/'

/** The frame measures its room before the home is drawn: the app then begins with one drawing instead of two. */
const EXPECTED_OF_HOME: ChromeFacts = { hasComposer: true, belowHeight: null, belowPasses: false }

/** `partOf` tells to which part of the frame a scene belongs. */
export function createHeldChromes(partOf: (sceneKey: string) => string): HeldChromes {
  const { subscribe, notify } = createListeners()
  let held: readonly HeldChrome[] = []

  /** Equal chrome keeps the held object: a screen that redraws costs the frame nothing. */
  function take(sceneKey: string, chrome: ScreenChrome): boolean {
    const known = held.find(each => partOf(each.sceneKey) === partOf(sceneKey))
    if (known?.sceneKey === sceneKey && isChromeShallowEqual(known.chrome, chrome)) return false
    const before = known?.facts ?? EXPECTED_OF_HOME
    const now = factsIn(chrome)
    const next = { sceneKey, chrome, facts: sameFacts(before, now) ? before : now }
    held = known ? held.map(each => (each === known ? next : each)) : [...held, next]
    return true
  }

  return {
    subscribe,
    all: () => held,
    factsOf(sceneKey) {
      if (held.length === 0 && sceneKey === HOME_SCENE) return EXPECTED_OF_HOME
      return held.find(each => each.sceneKey === sceneKey)?.facts ?? null
    },
    begin(sceneKey, chrome) {
      if (held.length === 0 && sceneKey === HOME_SCENE) take(sceneKey, chrome)
    },
    register(sceneKey, chrome) {
      if (take(sceneKey, chrome)) notify()
    },
  }
}

const factsIn = ({
  composer,
  hidesTabBar,
  below,
  belowHeight,
  belowPasses = false,
}: ScreenChrome): ChromeFacts => ({
  hasComposer: composer !== undefined,
  hidesTabBar,
  belowHeight: below ? (belowHeight ?? DEFAULT_STRIP_HEIGHT) : null,
  belowPasses,
})

const sameFacts = (one: ChromeFacts, other: ChromeFacts) =>
  one.hasComposer === other.hasComposer &&
  one.hidesTabBar === other.hidesTabBar &&
  one.belowHeight === other.belowHeight &&
  one.belowPasses === other.belowPasses
