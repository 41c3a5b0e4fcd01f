/*
 * Listens for composition events on the field's DOM input and passes on its text when one ends; a
 * changed callback makes the effect attach both listeners again.
 */
import { type RefObject, useEffect } from 'react'

export function useComposition(
  field: RefObject<unknown>,
  onStart: () => void,
  onEnd: (text: string) => void,
): void {
  useEffect(() => {
    const input = field.current as HTMLInputElement
    const ended = () => onEnd(input.value)
    input.addEventListener('compositionstart', onStart)
    input.addEventListener('compositionend', ended)
    return () => {
      input.removeEventListener('compositionstart', onStart)
      input.removeEventListener('compositionend', ended)
    }
  }, [field, onStart, onEnd])
}
