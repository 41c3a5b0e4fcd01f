// Typesets a formula when there is time for it: after a chat has opened, and not for every letter of one that
// is still being written.
import { use, useEffect, useRef, useState } from 'react'
import { IsMarkdownBlockGrowingContext } from '../markdownContexts'
import { type MeasurableRef, useDeferredWork, useIsChatStillOpening } from '../useDeferredWork'
import { isFormulaCached, type RenderedFormula, texToSvg, typesetIncompleteTex } from './formula'

/** Undefined until it is typeset, null when it can't be. */
export function useFormula(
  tex: string,
  display: boolean,
  viewRef: MeasurableRef,
): RenderedFormula | null | undefined {
  const growing = use(IsMarkdownBlockGrowingContext)
  const shouldDefer = useIsChatStillOpening()
  const draft = useFormulaDraft(tex, display, growing)
  const isImmediate = !growing && (!shouldDefer || isFormulaCached(tex, display))
  const ready = isImmediate ? { formula: texToSvg(tex, display) } : growing ? { formula: draft } : undefined
  const typeset = () => ({ formula: texToSvg(tex, display) })
  const result = useDeferredWork(`${display} ${tex}`, ready, typeset, viewRef)
  return result?.formula
}

const DRAFT_INTERVAL_MS = 250

/** Follows a formula as it is written. Half a command is no formula: the last good one stays meanwhile. */
function useFormulaDraft(tex: string, display: boolean, growing: boolean): RenderedFormula | null {
  const [draft, setDraft] = useState(() => (growing ? typesetIncompleteTex(tex, display) : null))
  const drawnAt = useRef(0)
  useEffect(() => {
    if (!growing) return
    const timer = setTimeout(
      () => {
        drawnAt.current = Date.now()
        setDraft(last => typesetIncompleteTex(tex, display) ?? last)
      },
      Math.max(0, drawnAt.current + DRAFT_INTERVAL_MS - Date.now()),
    )
    return () => clearTimeout(timer)
  }, [tex, display, growing])
  return draft
}
