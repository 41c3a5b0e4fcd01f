// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { usePendingRoomMessages } from './usePendingRoomMessages'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const refresh = async () => {}
let shown: unknown[]

function Room({ view }: { view: RoomView }) {
  const pendingMessages = usePendingRoomMessages('crew', { view, error: null, refresh })
  shown = pendingMessages.map(({ message, pending }) => [message.text, pending])
  return null
}

test('a delivered message stays until the room could be loaded again', async () => {
  const owner = JSON.stringify(['desk', 'phone'])
  bindPairingScope(owner)
  const { messages } = outgoingMessageManager.outbox
  const add = (text: string, state: 'sending' | 'waiting') =>
    messages.add({ id: text, owner, conversationId: 'room:crew', text, attachments: [], createdAt: 0, state })
  const root = createRoot(document.createElement('div'))
  const view = { entries: [] } as unknown as RoomView
  await act(async () => root.render(<Room view={view} />))
  await act(async () => add('hello', 'sending'))
  expect(shown).toEqual([['hello', 'sending']])
  await act(async () => messages.removeWhere(({ id }) => id === 'hello'))
  // The connection is lost before the room has been loaded again.
  await act(async () => add('written offline', 'waiting'))
  expect(shown).toEqual([
    ['hello', null],
    ['written offline', 'waiting'],
  ])
  await act(async () => root.render(<Room view={{ ...view }} />))
  expect(shown).toEqual([['written offline', 'waiting']])
  await act(async () => root.unmount())
})
