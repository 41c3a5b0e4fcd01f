import { expect, test } from 'vitest'
import type { OutgoingMessage } from './outgoingMessage'
import { unshownRoomMessages } from './roomMessages'

const line = (id: string, text: string, own = true) => ({ id, text, own, files: [] })
const sentMessage = (id: string, text: string, after?: string): OutgoingMessage => ({
  id,
  conversationId: 'room:watch',
  text,
  attachments: [],
  createdAt: 0,
  state: 'sending',
  ...(after && { after }),
})

test("a message is pending until the group chat has its line, and older lines or those of other users don't count", () => {
  const lines = [line('1', 'ok'), line('2', 'ok', false)]
  const [first, second] = [sentMessage('a', 'ok ', '2'), sentMessage('b', 'ok', '2')]
  const waiting = (...more: typeof lines) =>
    unshownRoomMessages([...lines, ...more], [first, second]).map(({ id }) => id)
  expect(waiting()).toEqual(['a', 'b'])
  expect(waiting(line('3', 'ok', false), line('4', 'ok'))).toEqual(['b'])
  expect(waiting(line('4', 'ok'), line('5', 'ok'))).toEqual([])
  expect(unshownRoomMessages([line('1', 'hello')], [sentMessage('a', 'hello')])).toEqual([])
})
