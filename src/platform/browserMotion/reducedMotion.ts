// Whether movement is reduced: as the browser said when the page opened, unless the app decides.
import { useEffect } from 'react'

export const ReduceMotion = { System: 'system', Always: 'always', Never: 'never' } as const
export type ReduceMotion = (typeof ReduceMotion)[keyof typeof ReduceMotion]

const browserReduces = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false
let reduced = browserReduces

export function isReduced(wish: ReduceMotion = ReduceMotion.System): boolean {
  return wish === ReduceMotion.System ? reduced : wish === ReduceMotion.Always
}

export function useReducedMotion(): boolean {
  return browserReduces
}

export function ReducedMotionConfig({ mode }: { mode: ReduceMotion }) {
  useEffect(() => {
    reduced = mode === ReduceMotion.System ? browserReduces : mode === ReduceMotion.Always
    return () => {
      reduced = browserReduces
    }
  }, [mode])
  return null
}
