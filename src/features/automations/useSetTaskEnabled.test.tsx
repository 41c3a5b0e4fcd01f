// @vitest-environment happy-dom
import type { AutomationTask } from '@tarn/shared/automations/task'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionStore } from '@/features/connection/useConnection'
import { unreachableError } from '@/tarn/link/requestErrors'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { useSetTaskEnabled } from './useSetTaskEnabled'

// Vitest hoists this call above the imports, so the hook's modules already load the replacement.
// Focus effects never run in this test.
vi.mock('expo-router', () => ({ useFocusEffect() {} }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * A hook can run only inside a component, so `Switch` hands its result out on render for the test
 * to call.
 */
let setTaskEnabled: ReturnType<typeof useSetTaskEnabled>
function Switch() {
  setTaskEnabled = useSetTaskEnabled()
  return null
}

test('if a switch is pressed twice without a connection, only the last failure is reported', async () => {
  // One pending promise per command, in the order of the presses, so the test decides when each
  // press fails.
  const presses: PromiseWithResolvers<void>[] = []
  const command = () => {
    presses.push(Promise.withResolvers())
    return presses.at(-1)!.promise
  }
  const value = { command }
  const connection = { subscribe: () => () => {}, value: () => value } as unknown as ConnectionStore
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={connection}>
        <Switch />
      </ConnectionContext>,
    ),
  )
  const lamp = { id: 'lamp', enabled: true } as AutomationTask
  const fail = (index: number) => act(async () => presses[index]!.reject(unreachableError()))
  // Turning a task off skips the risk confirmation, so each press sends its command at once.
  await act(async () => setTaskEnabled(lamp, false))
  await act(async () => setTaskEnabled(lamp, false))
  // The second press has already replaced the first one in the hook's map, so this failure must
  // stay silent.
  await fail(0)
  expect(getActiveDialog()).toBeNull()
  await fail(1)
  expect(getActiveDialog()).toMatchObject({ title: 'Could not change the task' })
  clearDialogs()
  await act(async () => root.unmount())
})
