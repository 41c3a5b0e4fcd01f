// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { outgoing } from '@/features/sessions/outgoing'
import { draftKey } from '@/tarn/outgoing/drafts'
import { useDeleteHub } from './useDeleteHub'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let deleteHub: ReturnType<typeof useDeleteHub>

function Screen() {
  deleteHub = useDeleteHub()
  return null
}

test('a worker goes on in its repository without its hub, and what was written to it stays', async () => {
  const chat = (id: string, own: boolean) => ({ id, hubId: 'hub', name: 'Hub', own, busy: false })
  const catalog = { hubChats: [chat('coordinator', true), { ...chat('worker', false), waiting: 'question' }] }
  const phone = { catalog, command: async () => ({}) }
  const connection = { subscribe: () => () => {}, value: () => phone }
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={connection as never}>
        <Screen />
      </ConnectionContext>,
    ),
  )
  const { drafts } = outgoing
  for (const id of ['coordinator', 'worker']) drafts.writeDraft(draftKey(null, id), 'Half a thought')
  await deleteHub('hub', 'Hub')
  expect(['coordinator', 'worker'].map(id => drafts.readDraft(draftKey(null, id)))).toEqual([
    '',
    'Half a thought',
  ])
  await act(async () => root.unmount())
})
