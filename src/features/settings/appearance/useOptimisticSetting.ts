// For choices that render the whole app again, such as the theme. Shows the new selection first and applies it after
// the next paint, so that the tap gets an immediate response.
import { useState } from 'react'
import { afterPaint } from '@/ui/activity/afterPaint'
import { haptics } from '@/ui/haptics'

export function useOptimisticSetting<Value>(savedValue: Value, saveValue: (value: Value) => void) {
  const [pending, setPending] = useState<{ value: Value } | null>(null)
  const selected = pending ? pending.value : savedValue
  const choose = (value: Value) => {
    if (value === selected) return
    haptics.selection()
    setPending({ value })
    afterPaint(() => {
      saveValue(value)
      setPending(null)
    })
  }
  return [selected, choose] as const
}
