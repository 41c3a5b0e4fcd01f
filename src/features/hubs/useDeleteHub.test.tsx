// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { draftKey } from '@/tarn/outgoing/drafts'
import { useDeleteHub } from './useDeleteHub'

// React looks for this flag when act is used, and warns about the environment without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * A hook can only run while a component renders, so Screen hands the function out through this
 * variable.
 */
let deleteHub: ReturnType<typeof useDeleteHub>

function Screen() {
  deleteHub = useDeleteHub()
  return null
}

test('deleting a hub deletes the draft for its coordinator, but no other draft', async () => {
  const phone = { command: async () => ({}) }
  const connection = { subscribe: () => () => {}, value: () => phone }
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={connection as never}>
        <Screen />
      </ConnectionContext>,
    ),
  )
  const { drafts } = outgoingMessageManager
  const chats = ['coordinator', 'worker', null]
  // All three drafts exist beforehand, so those that are left show that the deletion reached no
  // further than the coordinator's chat.
  for (const id of chats) drafts.writeDraft(draftKey(null, id), 'Half a thought')
  // The second hub never got a chat.
  for (const coordinatorThreadId of ['coordinator', ''])
    await deleteHub({ id: 'hub', name: 'Hub', coordinatorThreadId }, async () => {})
  // Without a thread id the list of chats is empty, so the second deletion must leave the draft
  // under null alone.
  expect(chats.map(id => drafts.readDraft(draftKey(null, id)))).toEqual([
    '',
    'Half a thought',
    'Half a thought',
  ])
  await act(async () => root.unmount())
})
