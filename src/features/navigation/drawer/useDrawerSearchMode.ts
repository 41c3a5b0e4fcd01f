// Whether the drawer shows its search field, and what stands in it.
import { useEffect, useEffectEvent, useState } from 'react'

/** A drawer that slides shut keeps its results until it is out of sight. */
const CLOSE_ANIMATION_MS = 400

export function useDrawerSearchMode(open: boolean, dismissKeyboard: () => void) {
  const [searching, setSearching] = useState(false)
  const [text, setText] = useState('')
  const clear = () => {
    setText('')
    setSearching(false)
  }
  const onDrawerClose = useEffectEvent(() => {
    dismissKeyboard()
    return setTimeout(clear, CLOSE_ANIMATION_MS)
  })
  const onDrawerOpen = useEffectEvent(clear)
  useEffect(() => {
    if (open) return
    const timer = onDrawerClose()
    return () => {
      clearTimeout(timer)
      onDrawerOpen()
    }
  }, [open])
  return {
    searching,
    text,
    setText,
    openSearch: () => setSearching(true),
    closeSearch: () => {
      dismissKeyboard()
      clear()
    },
  }
}
