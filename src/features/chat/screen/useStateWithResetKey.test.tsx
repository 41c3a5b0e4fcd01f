// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { useStateWithResetKey } from './useStateWithResetKey'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Every call of the component is logged, including a pass that React discards because state was
 * set during rendering. A stale state would show up even if it never reached the screen.
 */
const renderedStates: string[] = []
let set: (state: string) => void

function Screen({ chat }: { chat: string }) {
  const [state, setState] = useStateWithResetKey(chat, 'nothing')
  renderedStates.push(`${chat}: ${state}`)
  set = setState
  return null
}

test('another chat starts with the initial state, and a late change for the previous chat is dropped', async () => {
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Screen chat="one" />))
  // Keeps the setter that belongs to chat one, because rendering chat two overwrites `set`.
  const setOfOne = set
  await act(async () => setOfOne('a picture'))
  expect(renderedStates.at(-1)).toBe('one: a picture')

  renderedStates.length = 0
  await act(async () => root.render(<Screen chat="two" />))
  await act(async () => setOfOne('too late'))
  // The Set removes repeats, since the number of renders doesn't matter, only that no other state
  // appeared.
  expect([...new Set(renderedStates)]).toEqual(['two: nothing'])
  await act(async () => root.unmount())
})
