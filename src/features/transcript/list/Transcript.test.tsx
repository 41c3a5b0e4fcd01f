// @vitest-environment happy-dom
import type { ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { deleteLocalMessage } from '../menus/messagesDeletedOnThisPhone'
import { renderRows, unmount } from '../testing/renderRows'
import { Transcript } from './Transcript'

vi.mock('expo-router', () => ({ useIsFocused: () => true, useRouter: () => ({}) }))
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
  await renderRows(<Transcript turns={[{ ...turn, stampAt: 1 }]} />)
  expect(list.isBottomAligned).toBe(false)
})

test("a turn can't be retried if the turn after it is hidden", async () => {
  const failed: Turn = { ...turn, items: [{ type: 'notice', id: 'n', text: 'No luck', error: true }] }
  const show = (...turns: Turn[]) =>
    renderRows(<Transcript sessionId="chat" turns={turns} onRetry={async () => {}} />)
  const isRetryOffered = () => document.body.textContent?.includes('Retry')
  deleteLocalMessage('chat', 'q2')
  await show(failed)
  expect(isRetryOffered()).toBe(true)
  await show(failed, { ...turn, id: 'q2', items: [{ type: 'user', id: 'q2', text: 'Again', at: 2 }] })
  expect(isRetryOffered()).toBe(false)
})
