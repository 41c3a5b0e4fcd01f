/*
 * Drives `connectSocketHandlers` with a plain object instead of a real WebSocket, and plays the
 * opening by hand.
 */
import { expect, test, vi } from 'vitest'
import { connectSocketHandlers } from './socketEvents'

test('a socket that is closed while it is connecting is closed once it opens, as Android ignores the first call', () => {
  const socket = { readyState: 0, onopen: () => {}, close: vi.fn() }
  const opened = vi.fn()
  const connection = connectSocketHandlers(socket as unknown as WebSocket, {
    opened,
    received: () => {},
    closed: () => {},
  })
  connection.close()
  // `connection.close()` has already closed the socket once. Without clearing that call, the one
  // from `onopen` would be the second.
  socket.close.mockClear()
  socket.readyState = 1
  socket.onopen?.()
  expect(socket.close).toHaveBeenCalledOnce()
  expect(opened).not.toHaveBeenCalled()
})
