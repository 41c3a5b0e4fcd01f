// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'

// Vitest hoists this call above the imports, so the provider loads with this stub in place of the
// real router.
vi.mock('expo-router', () => ({ router: {}, usePathname: () => '/' }))

import { dropped } from '@/tarn/link/failures'
import type { Command } from '@/tarn/methods/vocabulary'
import { actionsOn } from './TranscriptActionsProvider'

test('a fork opens once the computer has made it, wherever it belongs', async () => {
  const command = vi.fn<(...asked: unknown[]) => Promise<unknown>>()
  const openFork = vi.fn()
  const actions = actionsOn('chat', command as unknown as Command, {
    openFork,
    isFollowed: () => false,
    untilBack: async () => {},
    keepText: () => {},
  })

  // The project comes from the computer's reply, not from the chat that was forked.
  command.mockResolvedValueOnce({ sessionId: 'copy', projectId: 'p' })
  await actions.fork('message')
  expect(command).toHaveBeenCalledWith('session.fork', {
    conversationId: 'chat',
    throughMessageId: 'message',
  })
  expect(openFork).toHaveBeenCalledWith('p', 'copy')

  // A reply without ids opens nothing, and an empty message id is left out of the request, which
  // then names only the conversation.
  command.mockResolvedValueOnce({})
  await actions.fork('')
  expect(command).toHaveBeenLastCalledWith('session.fork', { conversationId: 'chat' })
  command.mockRejectedValueOnce(new Error('gone'))
  await expect(actions.fork()).rejects.toThrow('gone')
  // Of the three forks, only the first had something to open.
  expect(openFork).toHaveBeenCalledTimes(1)
})

test('an edited message whose answer was lost is looked for before it goes again', async () => {
  const command = vi.fn<(...asked: unknown[]) => Promise<unknown>>()
  const untilBack = vi.fn(async () => {})
  const actions = actionsOn('chat', command as unknown as Command, {
    openFork: () => {},
    isFollowed: () => false,
    untilBack,
    keepText: () => {},
  })
  // The first answer is lost in transit, the second attempt succeeds.
  command.mockRejectedValueOnce(dropped()).mockResolvedValueOnce({})
  await actions.editAndResend('m', 'Mended')
  const edit = { conversationId: 'chat', messageId: 'm', text: 'Mended' }
  // Taken from the first call and expected in both: the repeat must carry the same command id,
  // along with `retry`.
  const [[, , commandId] = []] = command.mock.calls
  expect(command.mock.calls).toEqual([
    ['session.editAndResend', edit, commandId],
    ['session.editAndResend', { ...edit, retry: true }, commandId],
  ])
  // An ordinary refusal is passed on without waiting or repeating, so `untilBack` still counts one
  // call.
  command.mockRejectedValueOnce(new Error('No.'))
  await expect(actions.editAndResend('m', 'Mended')).rejects.toThrow('No.')
  expect(untilBack).toHaveBeenCalledOnce()
})
