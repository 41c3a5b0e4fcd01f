// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { afterPaint } from '@/ui/activity/afterPaint'
import type { MessageComposition } from './messageComposition'
import { messageCompositionFor, useDraftValue } from './messageCompositionHooks'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Selects a boolean, so the hook sees a change only when the text turns empty or stops being so.
 */
const isFilled = (draft: MessageComposition) => draft.text !== ''
const renders: string[] = []
function DraftReader({ composition }: { composition: MessageComposition }) {
  const filled = useDraftValue(composition, isFilled)
  // Logs the chat beside the value, so that harbour's content shown under tower would appear as
  // "tower filled".
  renders.push(`${composition.draftKey} ${filled ? 'filled' : 'empty'}`)
  return null
}

test('components around the text field update one frame later, and never show the content of another chat', async () => {
  const [harbour, tower] = [messageCompositionFor('harbour'), messageCompositionFor('tower')]
  const root = createRoot(document.createElement('div'))
  const show = (composition: MessageComposition) =>
    act(async () => root.render(<DraftReader composition={composition} />))
  const frame = () => act(() => new Promise<void>(done => void afterPaint(done)))
  // Empties the log and drops repeated entries, so the tests check which values were drawn and in
  // what order, not how many renders it took.
  const takeRenders = () => [...new Set(renders.splice(0))]

  await show(harbour)
  harbour.setTypedText('F')
  expect(takeRenders()).toEqual(['harbour empty'])
  await frame()
  // "F" and "Fog" both count as filled, so this change adds no new entry.
  harbour.setTypedText('Fog')
  await frame()
  expect(takeRenders()).toEqual(['harbour filled'])

  // The switch comes before the frame has passed. The effect's cleanup cancels the waiting update,
  // and going back reads harbour afresh, so "harbour filled" isn't drawn again.
  harbour.setTypedText('')
  await show(tower)
  await show(harbour)
  await frame()
  expect(takeRenders()).toEqual(['tower empty', 'harbour empty'])

  harbour.setTypedText('Fog')
  await show(tower)
  await frame()
  expect(takeRenders()).toEqual(['tower empty'])
  await act(async () => root.unmount())
})
