// Whether code views wrap their lines. The last choice applies to every view opened after it, until the app ends.
import { useState } from 'react'

let lastChoice: boolean | undefined

export function useWrapPreference(initiallyWrapped = false): readonly [wrap: boolean, toggle: () => void] {
  const [wrap, setWrap] = useState(lastChoice ?? initiallyWrapped)
  const toggle = () => {
    lastChoice = !wrap
    setWrap(lastChoice)
  }
  return [wrap, toggle]
}
