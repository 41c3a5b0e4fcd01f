// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import {
  advanceTime,
  connection,
  findButton,
  pressButton,
  renderRows,
  unmount,
} from '@/features/transcript/testing/renderRows'
import type { SuggestedPageEdit } from '@/tarn/space/spaceResponseShapes'
import { QUESTION_ANSWER_DELAY_MS } from '@/ui/consent/useCanAnswer'
import { DraftsReviewSheet } from './DraftsReviewSheet'

afterEach(() => {
  unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The cast allows a draft with only the fields needed here. With no ops, the card has no removed
 * or added texts to show.
 */
const draft = (id: string) =>
  ({ id, status: 'open', summary: id, createdAt: '', ops: [] }) as SuggestedPageEdit

test.each([
  ['accepted, the other edits have to wait', 'Accept edit', true],
  ['discarded, the other edits can be answered', 'Discard', false],
])('while a suggested edit is being %s', async (_, label, mustWait) => {
  vi.useFakeTimers()
  // Replaced as soon as the sheet calls onResolved. Until the test calls it, the reload hangs and
  // the first decision stays pending.
  let finishReload = () => {}
  const onResolved = () => new Promise<void>(resolve => (finishReload = resolve))
  vi.spyOn(connection, 'command').mockResolvedValue({ drafts: [] } as never)
  const drafts = [draft('first'), draft('second')]
  const callbacks = { onClose: () => {}, onResolved, onFailure: async () => {} }
  await renderRows(<DraftsReviewSheet pageId="page" revision={3} drafts={drafts} open {...callbacks} />)
  // The answer buttons are disabled until this delay has passed, so a press before it would do
  // nothing.
  await advanceTime(QUESTION_ANSWER_DELAY_MS)
  await pressButton(label)
  expect(findButton('Applying…')).toBeDefined()
  // The card being resolved now says "Applying…", so this label finds the other card's button.
  const isOtherDisabled = () => findButton('Accept edit')?.getAttribute('aria-disabled') === 'true'
  expect(isOtherDisabled()).toBe(mustWait)
  await act(async () => finishReload())
  expect(isOtherDisabled()).toBe(false)
})
