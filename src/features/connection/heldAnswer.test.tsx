// @vitest-environment happy-dom
// What somebody reads, while it changes at the computer.
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { Question } from './question'
import { ConnectionContext, type ConnectionValue } from './useConnection'
import { type HeldReading, useHeldAnswer } from './useHeldAnswer'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * `vi.mock` is moved above the imports, so the object its factory uses must be hoisted too.
 * `isFocused` is read at each render, so a change takes effect with the next `draw`.
 */
const page = vi.hoisted(() => ({ isFocused: true }))
vi.mock('expo-router', () => ({ useFocusEffect: () => {}, useIsFocused: () => page.isFocused }))

let text = 'first'
let reads = 0
/**
 * Returns whatever `text` holds at the time of the read, so assigning `text` plays a change at the
 * computer.
 */
const question = new Question(async () => {
  reads++
  return { text }
})
const connection = { connected: true, pairing: {}, lostAt: null } as unknown as ConnectionValue
const listeners = new Set<() => void>()
const source = {
  value: () => connection,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
const become = (connected: boolean) =>
  act(async () => {
    // Changes the shared object before telling the listeners, so that they already read the new
    // value.
    Object.assign(connection, { connected })
    for (const listener of listeners) listener()
  })
let reading: HeldReading<{ text: string }>
function Reader() {
  reading = useHeldAnswer(question)
  return null
}
const root = createRoot(document.createElement('div'))
/**
 * The element is new each time but keeps its type and key, so `Reader` renders again without
 * losing its state.
 */
const draw = () =>
  act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Reader key="reader" />
      </ConnectionContext>,
    ),
  )
const shown = () => [reading.data?.text, reading.isOld]

test('a text stays as it is read until the reader asks for the newer one, or comes back from another page', async () => {
  await draw()
  expect([...shown(), reads]).toEqual(['first', false, 1])
  text = 'second'
  // This read fetches 'second', but the page keeps 'first' and only marks it as old.
  await act(question.look)
  expect(shown()).toEqual(['first', true])
  await act(reading.showNewest)
  expect(shown()).toEqual(['second', false])

  text = 'third'
  page.isFocused = false
  // Drawn once while unfocused, so that the hook sees the reader leave before coming back.
  await draw()
  page.isFocused = true
  await draw()
  expect(shown()).toEqual(['third', false])

  const comeBackWithoutLink = async () => {
    page.isFocused = false
    await draw()
    await become(false)
    page.isFocused = true
    await draw()
  }
  // What is new shows once the link is there. A later one, or one that comes late, only tells of it.
  vi.useFakeTimers()
  await comeBackWithoutLink()
  text = 'newest'
  await become(true)
  expect(shown()).toEqual(['newest', false])
  await become(false)
  text = 'newer still'
  // The link was lost while the page stayed open, so the new text is only announced.
  await become(true)
  expect(shown()).toEqual(['newest', true])
  await comeBackWithoutLink()
  text = 'very late'
  // The only difference from the first return without a link: ten seconds pass before the link is
  // back. 'very late' is therefore only announced, while 'newer still', read earlier, is shown.
  vi.advanceTimersByTime(10_000)
  await become(true)
  expect(shown()).toEqual(['newer still', true])
  vi.useRealTimers()

  text = 'fourth'
  // Counts from zero again, to show that `refresh` reads once and displays the result at once.
  reads = 0
  await act(reading.refresh)
  expect([...shown(), reads]).toEqual(['fourth', false, 1])
  await act(async () => root.unmount())
})
