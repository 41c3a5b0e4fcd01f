// A choice that redraws the whole app is marked first and made two frames later, so that the mark moves at once.
import { useState } from 'react'
import { haptics } from '@/ui/haptics'

export function usePending<Value>(stored: Value, store: (value: Value) => void) {
  const [pending, setPending] = useState<{ value: Value } | null>(null)
  const shown = pending ? pending.value : stored
  const choose = (value: Value) => {
    if (value === shown) return
    haptics.selection()
    setPending({ value })
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        store(value)
        setPending(null)
      }),
    )
  }
  return [shown, choose] as const
}
