// @vitest-environment happy-dom
import type { AutomationTask } from '@tarn/shared/automations/task'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionSource } from '@/features/connection/useConnection'
import { unreachable } from '@/tarn/link/failures'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { useTaskSwitch } from './useTaskSwitch'

// Hoisted above the imports by Vitest, so modules that import `expo-router` get this stub, whose
// focus effect never runs its callback.
vi.mock('expo-router', () => ({ useFocusEffect() {} }))
// React warns about updates wrapped in `act` unless this flag is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Assigned on each render of `Switch`, so the test can call the hook's callback from outside
 * React.
 */
let turn: ReturnType<typeof useTaskSwitch>
function Switch() {
  turn = useTaskSwitch()
  return null
}

test('a switch that was pressed twice in a tunnel tells only of the last press', async () => {
  // Holds the promise of each command in sending order. A press adds an entry only if the hook
  // gets past its offline check, because an offline press returns before `command`.
  const presses: PromiseWithResolvers<void>[] = []
  const command = () => {
    presses.push(Promise.withResolvers())
    return presses.at(-1)!.promise
  }
  const value = { command }
  const connection = { subscribe: () => () => {}, value: () => value } as unknown as ConnectionSource
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={connection}>
        <Switch />
      </ConnectionContext>,
    ),
  )
  const lamp = { id: 'lamp', enabled: true } as AutomationTask
  // The async `act` lets the rejection handlers run before the next assertion reads the dialog.
  const fail = (index: number) => act(async () => presses[index]!.reject(unreachable()))
  await act(async () => turn(lamp, false))
  await act(async () => turn(lamp, false))
  await fail(0)
  expect(getActiveDialog()).toBeNull()
  await fail(1)
  expect(getActiveDialog()).toMatchObject({ title: 'Could not change the task' })
  clearDialogs()
  await act(async () => root.unmount())
})
