// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { ConnectionContext, type ConnectionStore } from '@/features/connection/useConnection'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { fieldDraftKey } from '@/tarn/outgoing/drafts'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { useNewTodoDraft } from './useNewTodoDraft'

/**
 * Follows one draft through queueing, cancelling, emptying and sending again. Each render puts the
 * hook's latest result in `newTodo`, which the test reads after every `act`. The draft and the
 * queue are kept outside the component, so the second mount finds what the first one left, and
 * each step starts from the draft of the step before.
 */
let newTodo: ReturnType<typeof useNewTodoDraft>

function NewTodoField() {
  newTodo = useNewTodoDraft()
  return null
}

const connection = { subscribe: () => () => {}, value: () => ({ computer: { id: 'desk' } }) }
const field = (
  <ConnectionContext value={connection as unknown as ConnectionStore}>
    <NewTodoField />
  </ConnectionContext>
)

test("a new to-do stays queued when the screen closes, and returns to the text field if it isn't sent", async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  bindPairingScope(JSON.stringify(['desk', 'phone']))
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(field))
  await act(async () => newTodo.write(' Buy oil '))
  await act(async () => newTodo.add())
  const pendingTexts = () => outgoingMessageManager.outbox.messages.ofCurrentPairing().map(({ text }) => text)
  expect([newTodo.entry, pendingTexts()]).toEqual(['', ['Buy oil']])
  await act(async () => newTodo.write('and wicks'))
  await act(async () => root.render(null))
  outgoingMessageManager.outbox.cancelOutgoing(
    outgoingMessageManager.outbox.messages.ofCurrentPairing()[0]?.id ?? '',
  )
  await act(async () => root.render(field))
  // They are two separate to-dos. The text field shows one after the other.
  expect([newTodo.entry, pendingTexts()]).toEqual(['and wicks', []])
  // If the user empties the field to type something else, it stays empty until the user leaves it.
  await act(async () => newTodo.write(''))
  expect(newTodo.entry).toBe('')
  // The draft is now 'Buy oil' and the field shows nothing. An emptied field doesn't take the last
  // part off the rejected to-dos, so writing here gives 'Buy oil\n\nand wicks' instead of
  // overwriting 'Buy oil'.
  await act(async () => newTodo.write('and wicks'))
  await act(async () => newTodo.add())
  // Sending shortens the draft to 'Buy oil' without marking the field as emptied, so the rejected
  // to-do appears at once.
  expect([newTodo.entry, pendingTexts()]).toEqual(['Buy oil', ['and wicks']])
  await act(async () => newTodo.write('Buy oil\n\nand rope'))
  // The draft goes back to 'Buy oil', which is also remembered as the draft when emptied. As the
  // two are equal, the entry is empty until `showRejectedTodo` forgets the remembered one.
  await act(async () => newTodo.write(''))
  expect(newTodo.entry).toBe('')
  await act(async () => newTodo.showRejectedTodo())
  expect(newTodo.entry).toBe('Buy oil')
  // The computer reports that it already has the last to-do, although the user had canceled it.
  await act(async () => newTodo.write('Buy oil\n\nand rope'))
  await act(async () => outgoingMessageManager.drafts.removeSent(fieldDraftKey('desk', 'todo'), 'and rope'))
  expect(newTodo.entry).toBe('Buy oil')
  await act(async () => root.unmount())
})
