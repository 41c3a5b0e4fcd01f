// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { clearDialogs } from '@/ui/dialogs/dialogQueue'
import { useAddTodo } from './useAddTodo'

let line: ReturnType<typeof useAddTodo>

function Line() {
  line = useAddTodo()
  return null
}

test('a to-do whose answer got lost is sent again as the same one, until its words are cleared away', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const ids: (string | undefined)[] = []
  const command = async (_: string, __: unknown, id?: string) => {
    ids.push(id)
    throw new Error('No answer came')
  }
  const connection = { command } as unknown as ConnectionValue
  const source = { subscribe: () => () => {}, value: () => connection }
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Line />
      </ConnectionContext>,
    ),
  )
  await act(async () => line.write('Buy oil'))
  await act(() => line.add())
  expect(line.entry).toBe('Buy oil')
  await act(() => line.add())
  await act(async () => line.write(''))
  await act(async () => line.write('Buy oil'))
  await act(() => line.add())
  expect(ids[1]).toBe(ids[0])
  expect(ids[2]).not.toBe(ids[0])
  clearDialogs()
  await act(async () => root.unmount())
})
