// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { sayInChat } from '@/features/sessions/useChatMessages'
import { leave, press, read } from '@/features/transcript/testing/reader'
import { HubGreeting, StarterDock } from './StarterPrompts'

const risen = { get: () => 1 }
vi.mock('@/platform/keyboard', async original => ({
  ...(await original<object>()),
  useKeyboardMotion: () => ({ progress: risen, height: risen }),
}))
vi.mock('@/features/sessions/useChatMessages', () => ({ sayInChat: vi.fn(async () => {}) }))
vi.mock('@/features/sessions/useConversation', () => ({ useConversation: () => ({}) }))
vi.mock('@/features/sessions/aboutChat', () => ({ useAboutChat: () => () => ({}) }))
afterEach(leave)

test('under an open keyboard the ways to begin above the composer send, those of the hidden greeting don’t', async () => {
  const hub = { name: 'Pier', chatId: 'chat', icon: null, color: null, goal: '' }
  await read(<HubGreeting {...hub} />)
  await press('Make a plan')
  expect(sayInChat).not.toHaveBeenCalled()
  await read(<StarterDock chatId="chat" />)
  await press('Make a plan')
  expect(sayInChat).toHaveBeenCalledOnce()
})
