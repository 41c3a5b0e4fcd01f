// State of the drawer's search: whether the search field is open, and its text.
import { useEffect, useEffectEvent, useState } from 'react'

/**
 * Delay before the search is cleared after the drawer was closed. The results stay visible during the closing
 * animation.
 */
const CLOSE_ANIMATION_MS = 400

export function useDrawerSearch(isDrawerOpen: boolean, dismissKeyboard: () => void) {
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
    if (isDrawerOpen) return
    const timer = onDrawerClose()
    return () => {
      clearTimeout(timer)
      onDrawerOpen()
    }
  }, [isDrawerOpen])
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
