// A choice that redraws the whole app is made once its mark is seen to move.
import { useState } from 'react'
import { afterPaint } from '@/ui/activity/afterPaint'
import { haptics } from '@/ui/haptics'

export function usePending<Value>(stored: Value, store: (value: Value) => void) {
  const [pending, setPending] = useState<{ value: Value } | null>(null)
  const shown = pending ? pending.value : stored
  const choose = (value: Value) => {
    if (value === shown) return
    haptics.selection()
    setPending({ value })
    afterPaint(() => {
      store(value)
      setPending(null)
    })
  }
  return [shown, choose] as const
}
