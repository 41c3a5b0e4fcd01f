// Whether code views wrap their lines: the last choice holds for every view opened after it, until the app ends.
import { useState } from 'react'

let chosen: boolean | undefined

export function useWrapPreference(initial = false): readonly [wrap: boolean, toggle: () => void] {
  const [wrap, setWrap] = useState(chosen ?? initial)
  const toggle = () => {
    chosen = !wrap
    setWrap(chosen)
  }
  return [wrap, toggle]
}
