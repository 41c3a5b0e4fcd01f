// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { sendMessageToChat } from '@/features/sessions/useChatSendActions'
import { pressButton, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { HubGreeting, StarterPromptsAboveComposer } from './StarterPrompts'

const fullProgress = { get: () => 1 }
vi.mock('@/platform/keyboard', async original => ({
  ...(await original<object>()),
  useKeyboardAnimation: () => ({ progress: fullProgress, height: fullProgress }),
}))
vi.mock('@/features/sessions/useChatSendActions', () => ({ sendMessageToChat: vi.fn(async () => {}) }))
vi.mock('@/features/sessions/useConversation', () => ({ useConversation: () => ({}) }))
vi.mock('@/features/sessions/chatDialogTitles', () => ({ useTrackChatTitle: () => () => ({}) }))
afterEach(unmount)

test('while the keyboard is open, the starter prompts above the composer work, but not those of the hidden greeting', async () => {
  const hub = { name: 'Pier', chatId: 'chat', icon: null, color: null, goal: '' }
  await renderRows(<HubGreeting {...hub} />)
  await pressButton('Make a plan')
  expect(sendMessageToChat).not.toHaveBeenCalled()
  await renderRows(<StarterPromptsAboveComposer chatId="chat" />)
  await pressButton('Make a plan')
  expect(sendMessageToChat).toHaveBeenCalledOnce()
})
