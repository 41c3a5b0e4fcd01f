// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { afterPaint } from '@/ui/activity/afterPaint'
import type { Composition } from './composition'
import { compositionFor, useWritten } from './useComposition'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Gives the same result for 'F' and 'Fog', so only the step between empty and filled text can
 * change what `Around` reads.
 */
const isFilled = (written: Composition) => written.text !== ''
const draws: string[] = []
function Around({ composition }: { composition: Composition }) {
  const filled = useWritten(composition, isFilled)
  draws.push(`${composition.draftKey} ${filled ? 'filled' : 'empty'}`)
  return null
}

test('what stands around the field follows it a frame later, and never shows what another chat holds', async () => {
  const [harbour, tower] = [compositionFor('harbour'), compositionFor('tower')]
  const root = createRoot(document.createElement('div'))
  const show = (composition: Composition) =>
    act(async () => root.render(<Around composition={composition} />))
  const frame = () => act(() => new Promise<void>(done => void afterPaint(done)))
  // Empties the log as it reads it, so each check sees only the draws since the last one. Repeated
  // draws with the same result count once.
  const drawn = () => [...new Set(draws.splice(0))]

  await show(harbour)
  harbour.type('F')
  expect(drawn()).toEqual(['harbour empty'])
  await frame()
  harbour.type('Fog')
  await frame()
  expect(drawn()).toEqual(['harbour filled'])

  // Switches chats before the frame has passed. On return, harbour must be drawn as empty straight
  // away, without first showing the 'filled' from its last visit.
  harbour.type('')
  await show(tower)
  await show(harbour)
  await frame()
  expect(drawn()).toEqual(['tower empty', 'harbour empty'])

  // A change still waiting in harbour must not reach tower, which stays empty.
  harbour.type('Fog')
  await show(tower)
  await frame()
  expect(drawn()).toEqual(['tower empty'])
  await act(async () => root.unmount())
})
