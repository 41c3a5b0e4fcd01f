// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { sendMessageToChat } from '@/features/sessions/useChatSendActions'
import { pageText, pressButton, renderRows, unmount } from '@/features/transcript/testing/renderRows'
import { HubGreeting, StarterPromptsAboveComposer, useIsAwaitingFirstMessage } from './StarterPrompts'

/**
 * Tests when starter prompts react to taps and when they appear above the composer. Keyboard,
 * sending and conversation are mocked, while the components and `isFromUser` are real. The
 * progress is fixed at 1, so the greeting's check `progress < 0.5` fails and its taps are ignored.
 */
const fullProgress = { get: () => 1 }
vi.mock('@/platform/keyboard', async original => ({
  ...(await original<object>()),
  useKeyboardAnimation: () => ({ progress: fullProgress, height: fullProgress }),
}))
vi.mock('@/features/sessions/useChatSendActions', () => ({ sendMessageToChat: vi.fn(async () => {}) }))
/**
 * Hoisted, because `vi.mock` calls are moved above ordinary declarations. The mocked hooks read
 * its fields on each call, so a test can assign new ones before rendering.
 */
const conversation = vi.hoisted(() => ({ status: {}, turns: {} }))
vi.mock('@/features/sessions/useConversation', () => ({
  useConversation: () => conversation.status,
  useConversationTurns: () => conversation.turns,
}))
vi.mock('@/features/sessions/chatDialogTitles', () => ({ useTrackChatTitle: () => () => ({}) }))
afterEach(unmount)

test('while the keyboard is open, the starter prompts above the composer work, but not those of the hidden greeting', async () => {
  const hub = { name: 'Pier', chatId: 'chat', icon: null, color: null, goal: '' }
  await renderRows(<HubGreeting {...hub} />)
  await pressButton('Make a plan')
  expect(sendMessageToChat).not.toHaveBeenCalled()
  // No `isVisible` is passed here, so the tap counts. The mock isn't reset in between, so the one
  // call must come from this second tap.
  await renderRows(<StarterPromptsAboveComposer chatId="chat" />)
  await pressButton('Make a plan')
  expect(sendMessageToChat).toHaveBeenCalledOnce()
})

/**
 * Renders the hook's result as text, for `pageText` to read.
 */
const AwaitsFirstMessage = () => String(useIsAwaitingFirstMessage('chat'))
const REPORT = { type: 'text', text: 'The flags are up.' }
test.each([
  [true, 'only the coordinator has written', {}, [REPORT, { type: 'files' }]],
  [false, 'the state of the chat is unknown', { known: false }, [REPORT]],
  [false, 'older messages are not loaded', { hasOlder: true }, [REPORT]],
  [false, 'the user has written', {}, [{ type: 'user', text: 'Begin' }, REPORT]],
  [false, 'the user has sent a photo without text', {}, [{ type: 'files', own: true }, REPORT]],
])('whether starter prompts appear above the composer: %s if %s', async (expected, _, state, items) => {
  // Each row overrides only what differs: `{ hasOlder: true }` gives `known: true, hasOlder:
  // true`.
  const { known, hasOlder } = { known: true, hasOlder: false, ...state }
  conversation.status = { known, busy: false, question: null }
  conversation.turns = { turns: [{ id: 'turn', items }], hasOlder }
  await renderRows(<AwaitsFirstMessage />)
  expect(pageText()).toBe(String(expected))
})
