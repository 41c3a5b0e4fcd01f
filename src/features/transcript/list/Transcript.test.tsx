// @vitest-environment happy-dom
import type { ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { findButton, renderRows, unmount } from '../testing/renderRows'
import { Transcript } from './Transcript'

vi.mock('expo-router', () => ({ useIsFocused: () => true, useRouter: () => ({}) }))
/**
 * The factories of `vi.mock` are hoisted above ordinary declarations, so the object they write to
 * has to be hoisted, too. It holds the prop from the latest render of the mocked scroll view.
 */
const list = vi.hoisted(() => ({ isBottomAligned: false }))
vi.mock('@/platform/chatScroll', () => ({
  hasAutomaticScrollAnchoring: false,
  whenLayoutApplied: () => () => {},
  ChatScrollViewRow: ({ children }: { children: ReactNode }) => children,
  ChatScrollView(props: typeof list & { children: ReactNode }) {
    list.isBottomAligned = props.isBottomAligned
    return props.children
  },
}))
afterEach(unmount)

const turn: Turn = { id: 'q1', items: [{ type: 'user', id: 'q1', text: 'Go', at: 1 }], copyText: '' }

test('cached turns are aligned to the bottom from the start, unless they are the complete chat', async () => {
  await renderRows(<Transcript turns={[turn]} />)
  expect(list.isBottomAligned).toBe(true)
  // `hasOlder` is left out in both renders, so only the stamp differs. Without `stampAt` on the
  // first turn, `Transcript` assumes that older turns haven't been loaded.
  await renderRows(<Transcript turns={[{ ...turn, stampAt: 1 }]} />)
  expect(list.isBottomAligned).toBe(false)
})

test('an answer keeps its buttons when the user compacts the conversation, but not when a new message follows', async () => {
  const answer: Turn = {
    id: 'q1',
    items: [...turn.items, { type: 'text', id: 'a1', text: 'Done', fileScope: {} }],
    copyText: 'Done',
    footer: true,
  }
  // Without items or a footer, this turn is passed over by `findNewestTurn`, which then settles on
  // the answer before it.
  const compaction: Turn = { id: 'U', items: [], copyText: '', footer: false }
  await renderRows(<Transcript turns={[answer, compaction]} />)
  expect(findButton('Copy response')).toBeDefined()
  unmount()
  // `q2` contains a user message, so it becomes the newest turn and the answer counts as past.
  await renderRows(<Transcript turns={[answer, { ...turn, id: 'q2' }]} />)
  expect(findButton('Copy response')).toBeUndefined()
})
