// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { ConnectionContext, type ConnectionSource } from '@/features/connection/useConnection'
import { outgoing } from '@/features/sessions/outgoing'
import { bindPairingScope } from '@/tarn/pairing/pairingScope'
import { useAddTodo } from './useAddTodo'

/**
 * Exercises the hook through a real React root: each render stores the hook's result in `line`,
 * and the test calls its methods and reads its state from there. The draft and the queue live
 * outside the component, so they outlast the unmounting halfway through. The steps depend on each
 * other, since each expectation builds on the draft left by the one before.
 */
let line: ReturnType<typeof useAddTodo>

function Line() {
  line = useAddTodo()
  return null
}

const connection = { subscribe: () => () => {}, value: () => ({ computer: { id: 'desk' } }) }
const shown = (
  <ConnectionContext value={connection as unknown as ConnectionSource}>
    <Line />
  </ConnectionContext>
)

test('a to-do waits for the computer whatever becomes of the screen, and one that it refuses is back in the line', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  bindPairingScope(JSON.stringify(['desk', 'phone']))
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(shown))
  await act(async () => line.write(' Buy oil '))
  await act(async () => line.add())
  const waiting = () => outgoing.outbox.messages.own().map(({ text }) => text)
  expect([line.entry, waiting()]).toEqual(['', ['Buy oil']])
  await act(async () => line.write('and wicks'))
  await act(async () => root.render(null))
  // Cancelled while nothing is mounted, so the text can only return through the stored draft, not
  // through component state.
  outgoing.outbox.cancelOutgoing(outgoing.outbox.messages.own()[0]?.id ?? '')
  await act(async () => root.render(shown))
  // They stay two to-dos, one after the other.
  expect([line.entry, waiting()]).toEqual(['and wicks', []])
  // With 'Buy oil' ahead of 'and wicks' in the draft, only the last part is sent, and 'Buy oil'
  // moves up into the line.
  await act(async () => line.add())
  expect([line.entry, waiting()]).toEqual(['Buy oil', ['and wicks']])
  await act(async () => root.unmount())
})
