// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { dropped } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { clearDialogs } from '@/ui/dialogs/dialogQueue'
import { formFromTask } from './taskForm'
import { useSaveTask } from './useSaveTask'

let saving: ReturnType<typeof useSaveTask>
const onSaved = vi.fn()

function Saver() {
  saving = useSaveTask('Not saved', onSaved)
  return null
}

test('a task whose answer got lost is saved again as the same one, with the newest words', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const sent: TaskSaveInput[] = []
  const command = async (_: string, input: TaskSaveInput) => {
    sent.push(input)
    if (sent.length < 3) throw dropped()
    return { ...input, id: 'made-before' }
  }
  const connection = { command } as unknown as ConnectionValue
  const source = { subscribe: () => () => {}, value: () => connection }
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Saver />
      </ConnectionContext>,
    ),
  )
  const form = { ...formFromTask(null, 'harbour'), prompt: 'Light the lamp' }
  await act(() => saving.save(form, form))
  await act(() => saving.save(form, form))
  expect(onSaved).not.toHaveBeenCalled()
  await act(() => saving.save({ ...form, prompt: 'Light the lamp at six' }, form))
  expect(onSaved).toHaveBeenCalledOnce()
  // Whoever had gone on finds the form again.
  await act(() => saving.save({ ...form, prompt: 'Light it at seven' }, form))
  expect(sent.map(({ id, prompt }) => [id, prompt])).toEqual([
    [undefined, 'Light the lamp'],
    [undefined, 'Light the lamp'],
    // Asked for with the same words, it is the same task.
    [undefined, 'Light the lamp'],
    ['made-before', 'Light the lamp at six'],
    ['made-before', 'Light it at seven'],
  ])
  clearDialogs()
  await act(async () => root.unmount())
})
