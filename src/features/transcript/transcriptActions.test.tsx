// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'

vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/' }))

import { actionsOn } from '@/features/chat/TranscriptActionsProvider'
import type { Command } from '@/tarn/methods/vocabulary'

test('a fork opens once the computer has made it, wherever it belongs', async () => {
  const command = vi.fn<(...asked: unknown[]) => Promise<unknown>>()
  const openFork = vi.fn()
  const actions = actionsOn('chat', command as unknown as Command, {
    openFork,
    lastShown: () => undefined,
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
  // A copy of a Tarnbot's own chat would stand in no list.
  const withTarnbot = actionsOn('tarnbot:ada', command as unknown as Command, {
    openFork,
    lastShown: () => undefined,
  })
  expect(withTarnbot.fork).toBeUndefined()
})
