// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import type { Turn } from '@/tarn/conversation/types'
import { leave, read } from '../testing/reader'
import { Transcript } from './Transcript'

vi.mock('expo-router', () => ({ useIsFocused: () => true, useRouter: () => ({}) }))
/**
 * `vi.mock` is moved above the module's other code, so an object that its factory uses has to be
 * hoisted too.
 */
const list = vi.hoisted(() => ({ standsAtBottom: false }))
vi.mock('@/platform/chatScroll', () => ({
  keepsWords: false,
  whenLaidOut: () => () => {},
  ChatScrollView(props: typeof list) {
    // Draws nothing and keeps the prop of the latest render, which both expectations read.
    list.standsAtBottom = props.standsAtBottom
    return null
  },
}))
afterEach(leave)

const turn: Turn = { id: 'q1', items: [{ type: 'user', id: 'q1', text: 'Go', at: 1 }], copyText: '' }

test('kept turns stand at the bottom from the start, unless they are a whole chat', async () => {
  await read(<Transcript turns={[turn]} />)
  expect(list.standsAtBottom).toBe(true)
  // Only `stampAt` differs from the first reading, so it alone turns the answer around.
  await read(<Transcript turns={[{ ...turn, stampAt: 1 }]} />)
  expect(list.standsAtBottom).toBe(false)
})
