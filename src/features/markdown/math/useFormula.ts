// Typesets a formula without blocking the app: after the chat has opened, and not for every letter while the formula is
// still being written.
import { use, useEffect, useRef, useState } from 'react'
import { IsMarkdownBlockStreamingContext } from '../markdownContexts'
import { type MeasurableRef, useDeferredWork, useIsChatStillOpening } from '../useDeferredWork'
import { isFormulaCached, type RenderedFormula, texToSvg, typesetIncompleteTex } from './formula'

/** Returns undefined until the formula is typeset, and null if it can't be typeset. */
export function useFormula(
  tex: string,
  display: boolean,
  viewRef: MeasurableRef,
): RenderedFormula | null | undefined {
  const streaming = use(IsMarkdownBlockStreamingContext)
  const shouldDefer = useIsChatStillOpening()
  const draft = useFormulaDraft(tex, display, streaming)
  const isImmediate = !streaming && (!shouldDefer || isFormulaCached(tex, display))
  const ready = isImmediate ? { formula: texToSvg(tex, display) } : streaming ? { formula: draft } : undefined
  const typeset = () => ({ formula: texToSvg(tex, display) })
  const result = useDeferredWork(`${display} ${tex}`, ready, typeset, viewRef)
  return result?.formula
}

const DRAFT_INTERVAL_MS = 250

/**
 * Typesets a formula repeatedly while it is being written. An incomplete command can't be typeset, so the last valid
 * version stays visible.
 */
function useFormulaDraft(tex: string, display: boolean, streaming: boolean): RenderedFormula | null {
  const [draft, setDraft] = useState(() => (streaming ? typesetIncompleteTex(tex, display) : null))
  const typesetAt = useRef(0)
  useEffect(() => {
    if (!streaming) return
    const timer = setTimeout(
      () => {
        typesetAt.current = Date.now()
        setDraft(last => typesetIncompleteTex(tex, display) ?? last)
      },
      Math.max(0, typesetAt.current + DRAFT_INTERVAL_MS - Date.now()),
    )
    return () => clearTimeout(timer)
  }, [tex, display, streaming])
  return draft
}
