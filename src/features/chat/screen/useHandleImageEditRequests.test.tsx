// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { getChatEditHandler } from '@/features/media/chatImageEditHandlers'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { useHandleImageEditRequests } from './useHandleImageEditRequests'

/**
 * Vitest moves `vi.mock` calls above the imports, so an object that their factories use has to be
 * created with `vi.hoisted`.
 */
const sent = vi.hoisted((): { files: Attachment[] } => ({ files: [] }))
// An empty manager is enough: the hook only reads `files` from it, and the mocked `saveContent`
// ignores that argument.
vi.mock('@/features/sessions/outgoingMessages', () => ({ outgoingMessageManager: {} }))
vi.mock('@/features/sessions/useChatSendActions', () => ({
  sendMessageToChat: async (_chat: string, _status: unknown, _text: string, files: Attachment[]) => {
    sent.files = files
  },
}))
// Returns the attachment unchanged, so the assertions see exactly what the hook built.
vi.mock('@/tarn/outgoing/fileStore', () => ({ saveContent: async (_: unknown, file: Attachment) => file }))

/**
 * Hooks need a component to run in. Mounting this one registers the edit handler for the id
 * 'chat'.
 */
function Chat() {
  useHandleImageEditRequests('chat', {} as ConversationStatus)
  return null
}

test('the agent gets each image with its size and the usual extension of its type', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  // `act` flushes the effect that registers the handler. Without it the lookup below could come
  // too early, and no files would be recorded.
  await act(async () => root.render(<Chat />))
  const types = ['svg+xml', 'jpeg', 'png', 'avif']
  // Four base64 characters hold three bytes, less one for each `=`. The last entry has eight
  // characters and two `=`, so 6 - 2 = 4 bytes.
  const contents = ['AAAA', 'AAA=', 'AA==', 'AAAAAA==']
  const referenceImages = types.map((type, index) => `data:image/${type};base64,${contents[index]}`)
  await getChatEditHandler('chat')?.({ prompt: 'Make it blue', referenceImages } as never, () => true)
  expect(sent.files.map(({ name }) => name)).toEqual(['image.svg', 'image.jpg', 'image.png', 'image.avif'])
  expect(sent.files.map(({ mimeType }) => mimeType)).toEqual(types.map(type => `image/${type}`))
  expect(sent.files.map(({ size }) => size)).toEqual([3, 2, 1, 4])
  await act(async () => root.unmount())
})
