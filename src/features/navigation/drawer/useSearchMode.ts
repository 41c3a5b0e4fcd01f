// Whether the drawer shows its search field, and what stands in it.
import { useEffect, useEffectEvent, useState } from 'react'

/** A drawer that slides shut keeps its results until it is out of sight. */
const CLOSING_MS = 400

export function useSearchMode(open: boolean, dismissKeyboard: () => void) {
  const [searching, setSearching] = useState(false)
  const [text, setText] = useState('')
  const clear = () => {
    setText('')
    setSearching(false)
  }
  const closed = useEffectEvent(() => {
    dismissKeyboard()
    return setTimeout(clear, CLOSING_MS)
  })
  const opened = useEffectEvent(clear)
  useEffect(() => {
    if (open) return
    const timer = closed()
    return () => {
      clearTimeout(timer)
      opened()
    }
  }, [open])
  return {
    searching,
    text,
    setText,
    begin: () => setSearching(true),
    leave: () => {
      dismissKeyboard()
      clear()
    },
  }
}
