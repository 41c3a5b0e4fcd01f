// Typesets a formula when there is time for it: after a chat has opened, and not for every letter of one that
// is still being written.
import { use, useEffect, useRef, useState } from 'react'
import { MarkdownGrowing } from '../contexts'
import { useDeferredWork, useWorkWaits, type WorkPlace } from '../slowWork'
import { type Formula, isFormulaKnown, readFormula, texToSvg } from './formula'

/** Undefined until it is typeset, null when it can't be. */
export function useFormula(tex: string, display: boolean, place: WorkPlace): Formula | null | undefined {
  const growing = use(MarkdownGrowing)
  const waits = useWorkWaits()
  const draft = useGrowingFormula(tex, display, growing)
  const now = !growing && (!waits || isFormulaKnown(tex, display))
  const ready = now ? { formula: texToSvg(tex, display) } : growing ? { formula: draft } : undefined
  const typeset = () => ({ formula: texToSvg(tex, display) })
  const done = useDeferredWork(`${display} ${tex}`, ready, typeset, place)
  return done?.formula
}

const REDRAW_MS = 250

/** Follows a formula as it is written. Half a command is no formula: the last good one stays meanwhile. */
function useGrowingFormula(tex: string, display: boolean, growing: boolean): Formula | null {
  const [draft, setDraft] = useState(() => (growing ? readFormula(tex, display) : null))
  const drawnAt = useRef(0)
  useEffect(() => {
    if (!growing) return
    const timer = setTimeout(
      () => {
        drawnAt.current = Date.now()
        setDraft(last => readFormula(tex, display) ?? last)
      },
      Math.max(0, drawnAt.current + REDRAW_MS - Date.now()),
    )
    return () => clearTimeout(timer)
  }, [tex, display, growing])
  return draft
}
