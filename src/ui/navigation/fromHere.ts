// The one way to go on after waiting. An answer may come late, and whoever has gone on by then isn't moved.
import { useLayoutEffect } from 'react'

/** Another one each time that the user comes to a page, also to the same one again. */
let visit = {}

export function beginVisit(): void {
  visit = {}
}

/** What lies over the pages: sheets, dialogs, menus, the drawer. */
let layers: readonly object[] = []

export function useOverPages(isThere: boolean): void {
  useLayoutEffect(() => {
    if (!isThere) return
    const layer = {}
    layers = [...layers, layer]
    return () => {
      layers = layers.filter(other => other !== layer)
    }
  }, [isThere])
}

/** Leaves or opens a page, or closes a sheet. */
export type GoOn = (move: () => void) => void

/**
 * Called with the press, before anything is waited for. What its result is handed runs only while the page of that press
 * is still on display, and nothing was opened over it since.
 */
export function fromHere(): GoOn {
  const pressedOn = visit
  const layersThen = layers
  return move => {
    if (visit === pressedOn && layers.every(layer => layersThen.includes(layer))) move()
  }
}

export function isStillHere(goOn: GoOn): boolean {
  let isHere = false
  goOn(() => {
    isHere = true
  })
  return isHere
}
