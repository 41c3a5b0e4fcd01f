// @vitest-environment happy-dom
import { act, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { ManualClock } from '@/tarn/testing/manualClock'
import { TarnbotRoomStore } from './tarnbotRoomStore'
import { usePendingRoomMessages } from './usePendingRoomMessages'

// React checks this global before it lets `act` flush renders and effects without a warning.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Overwritten by each render of `Room`, so after an awaited `act` it holds the pairs of text and
 * pending state from the latest render.
 */
let shown: unknown[]

function Room({ room }: { room: TarnbotRoomStore }) {
  const { view } = useSyncExternalStore(room.subscribe, room.snapshot)
  const pendingMessages = usePendingRoomMessages('crew', { view, reloadUntilLoaded: room.reloadUntilLoaded })
  shown = pendingMessages.map(({ message, pending }) => [message.text, pending])
  return null
}

test('a delivered message stays until the room could be loaded again, even if the room is unchanged', async () => {
  const owner = JSON.stringify(['desk', 'phone'])
  bindPairingScope(owner)
  const { outbox } = outgoingMessageManager
  const { messages } = outbox
  const add = (text: string, state: 'sending' | 'waiting') =>
    messages.add({ id: text, owner, conversationId: 'room:crew', text, attachments: [], createdAt: 0, state })
  // Each successful fetch returns this same empty view, so `hello` can't disappear because the
  // room shows it. Only the finished reload can remove it.
  const view = { entries: [] } as unknown as RoomView
  let isConnected = true
  const fetchRoom = async () => {
    if (!isConnected) throw new Error('No connection')
    return view
  }
  const room = new TarnbotRoomStore(new ManualClock(), fetchRoom, view)
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Room room={room} />))
  await act(async () => add('hello', 'sending'))
  expect(shown).toEqual([['hello', 'sending']])
  // From here on loading fails, which keeps the reload that follows the delivery from finishing.
  isConnected = false
  // The hook sees a message leave that was last in state `sending` and isn't in `recalled`, so it
  // counts it as delivered and shows it with null as pending state.
  await act(async () => messages.removeWhere(({ id }) => id === 'hello'))
  await act(async () => add('written offline', 'waiting'))
  expect(shown).toEqual([
    ['hello', null],
    ['written offline', 'waiting'],
  ])
  // A message that is sent again can be cancelled meanwhile.
  await act(async () => add('cancelled', 'sending'))
  // Cancelling also removes a message in state `sending`, but the hook finds its id in `recalled`
  // and doesn't keep it. The two earlier messages remain.
  await act(async () => outbox.cancelOutgoing('cancelled'))
  expect(shown).toHaveLength(2)
  isConnected = true
  await act(() => room.refresh())
  expect(shown).toEqual([['written offline', 'waiting']])
  // A message that the computer refuses also leaves the outbox while it is being sent.
  await act(async () => add('refused', 'sending'))
  // To the hook this looks like a delivery too. As the room can be loaded again, the reload
  // finishes within `act` and the message is dropped.
  await act(async () => messages.removeWhere(({ id }) => id === 'refused'))
  expect(shown).toEqual([['written offline', 'waiting']])
  await act(async () => root.unmount())
})
