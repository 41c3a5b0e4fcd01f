// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/' }))

import { createTranscriptActions } from '@/features/chat/TranscriptActionsProvider'
import type { RunCommand } from '@/tarn/methods/command'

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

  command.mockResolvedValueOnce({})
  await actions.fork!('')
  expect(command).toHaveBeenLastCalledWith('session.fork', { conversationId: 'chat' })
  command.mockRejectedValueOnce(new Error('gone'))
  await expect(actions.fork!()).rejects.toThrow('gone')
  expect(openFork).toHaveBeenCalledTimes(1)
  // A copy of a Tarnbot's chat wouldn't appear in any list.
  const withTarnbot = createTranscriptActions('tarnbot:ada', command as unknown as RunCommand, {
    openFork,
    lastShownTurnId: () => undefined,
  })
  expect(withTarnbot.fork).toBeUndefined()
})
