// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'

// Checks the fork and retry actions of a chat, with mocks in place of the computer's commands and
// of navigation. The second test also drives the shared message queue through changes of
// readiness, to show how a retry holds back what is queued.
vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/' }))

import { createTranscriptActions } from '@/features/chat/TranscriptActionsProvider'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import type { RunCommand } from '@/tarn/methods/command'
import type { ChatSendReadiness } from '@/tarn/outgoing/chatMessageQueue'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { settle } from '@/tarn/testing/manualClock'

test('a fork opens in its own project after the computer has created it', async () => {
  const command = vi.fn<(...args: unknown[]) => Promise<unknown>>()
  const openFork = vi.fn()
  const actions = createTranscriptActions('chat', command as unknown as RunCommand, {
    openFork,
    lastShownTurnId: () => undefined,
  })

  command.mockResolvedValueOnce({ sessionId: 'copy', projectId: 'p' })
  await actions.fork!('message')
  expect(command).toHaveBeenCalledWith('session.fork', {
    conversationId: 'chat',
    throughMessageId: 'message',
  })
  expect(openFork).toHaveBeenCalledWith('p', 'copy')

  // An empty message id is left out of the command, which then copies the whole chat. This reply
  // names no session, so nothing opens, and the count below stays at 1.
  command.mockResolvedValueOnce({})
  await actions.fork!('')
  expect(command).toHaveBeenLastCalledWith('session.fork', { conversationId: 'chat' })
  command.mockRejectedValueOnce(new Error('gone'))
  // The computer's refusal reaches the caller instead of being swallowed.
  await expect(actions.fork!()).rejects.toThrow('gone')
  expect(openFork).toHaveBeenCalledTimes(1)
  // A copy of a Tarnbot's chat wouldn't appear in any list.
  const withTarnbot = createTranscriptActions('tarnbot:ada', command as unknown as RunCommand, {
    openFork,
    lastShownTurnId: () => undefined,
  })
  expect(withTarnbot.fork).toBeUndefined()
})

test('after "Continue", the next queued message waits until the new turn has ended', async () => {
  bindPairingScope('computer')
  const { queue } = outgoingMessageManager
  const send = vi.fn(async () => {})
  const setReadiness = async (readiness: ChatSendReadiness) => {
    queue.updateSendReadiness({ conversationId: 'chat', readiness, online: true, send, onRefused: vi.fn() })
    // Lets the queue's pending work finish before the next step looks at `send`.
    await settle()
  }
  // The chat is busy first, so the message is queued rather than sent at once.
  await setReadiness('busy')
  queue.enqueue('chat', 'next')
  await setReadiness('stuck')
  const actions = createTranscriptActions('chat', vi.fn() as unknown as RunCommand, {
    openFork: vi.fn(),
    lastShownTurnId: () => undefined,
  })
  await actions.retry('turn', 'continue')
  // The new turn hasn't started yet.
  await setReadiness('free')
  expect(send).not.toHaveBeenCalled()
  // Busy and then free again marks the start and end of the continued turn, which releases the
  // message.
  await setReadiness('busy')
  await setReadiness('free')
  expect(send).toHaveBeenCalled()
})
