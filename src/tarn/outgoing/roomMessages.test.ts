/*
 * Checks which sent messages `unshownRoomMessages` still reports as missing from a group chat,
 * first by line order and then by time.
 */
import { expect, test } from 'vitest'
import type { OutgoingMessage } from './outgoingMessage'
import { unshownRoomMessages } from './roomMessages'

const line = (id: string, text: string, own = true, at = 0) => ({ id, text, own, files: [], at })
const toSameTime = (time: number) => time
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
    unshownRoomMessages([...lines, ...more], [first, second], toSameTime).map(({ id }) => id)
  expect(waiting()).toEqual(['a', 'b'])
  expect(waiting(line('3', 'ok', false), line('4', 'ok'))).toEqual(['b'])
  expect(waiting(line('4', 'ok'), line('5', 'ok'))).toEqual([])
})

test('a message to a group chat that was not loaded yet is compared only with lines from the same time', () => {
  const writtenAt = 1e12
  // Without `after`, no line marks where to start, so `createdAt` decides.
  const message = { ...sentMessage('a', 'ok'), createdAt: writtenAt }
  const computerIsHourAhead = (time: number) => time + 3_600_000
  const unshownWith = (lineTime: number, toComputerTime = toSameTime) =>
    unshownRoomMessages([line('1', 'ok', true, lineTime)], [message], toComputerTime)
  expect(unshownWith(writtenAt - 3_600_000)).toEqual([message])
  expect(unshownWith(writtenAt + 1000)).toEqual([])
  // The earliest accepted time is now writtenAt + 3,600,000 - 60,000, which is later than the line
  // at writtenAt + 1000.
  expect(unshownWith(writtenAt + 1000, computerIsHourAhead)).toEqual([message])
})
