// Whether motion is reduced. This is the browser's setting when the page was opened, unless the app overrides it.
import { useEffect } from 'react'

export const ReduceMotion = { System: 'system', Always: 'always', Never: 'never' } as const
export type ReduceMotion = (typeof ReduceMotion)[keyof typeof ReduceMotion]

const isReducedInBrowser = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false
let isReducedByDefault = isReducedInBrowser

export function isMotionReduced(preference: ReduceMotion = ReduceMotion.System): boolean {
  return preference === ReduceMotion.System ? isReducedByDefault : preference === ReduceMotion.Always
}

export function useReducedMotion(): boolean {
  return isReducedInBrowser
}

export function ReducedMotionConfig({ mode }: { mode: ReduceMotion }) {
  useEffect(() => {
    isReducedByDefault = mode === ReduceMotion.System ? isReducedInBrowser : mode === ReduceMotion.Always
    return () => {
      isReducedByDefault = isReducedInBrowser
    }
  }, [mode])
  return null
}
