// The one way to go on after waiting. An answer may come late, and whoever has gone on by then isn't moved.
import { createContext, use, useLayoutEffect } from 'react'
import { isToRead, untilDialogsChange } from '../dialogs/dialogQueue'

/** Another one each time that the user comes to a page, also to the same one again. */
let visit = {}

export function beginVisit(): void {
  visit = {}
}

/** What the user opened over the pages: sheets, questions, menus, the drawer. */
let layers: readonly object[] = []

/** Around what came up by itself: below it, the user is where he was. */
export const CameByItself = createContext(false)

export function useOverPages(isThere: boolean): void {
  const isOpened = !use(CameByItself) && isThere
  useLayoutEffect(() => {
    if (!isOpened) return
    const layer = {}
    layers = [...layers, layer]
    return () => {
      layers = layers.filter(other => other !== layer)
    }
  }, [isOpened])
}

/**
 * Called with the press, before anything is waited for. What it gives tells whether the page of that press is still on
 * display, and the user has opened nothing over it since.
 */
export function whileHere(): () => boolean {
  const pressedOn = visit
  const layersThen = layers
  return () => visit === pressedOn && layers.every(layer => layersThen.includes(layer))
}

/** Leaves or opens a page, or closes a sheet: at once, or when what came up by itself has been read. */
export type GoOn = (move: () => unknown) => Promise<void>

/** Called with the press, too. What its result is handed runs only for whoever is still there. */
export function fromHere(): GoOn {
  const isHere = whileHere()
  return async move => {
    while (isHere() && isToRead()) await untilDialogsChange()
    if (isHere()) await move()
  }
}
