// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { TimeRow } from './TimeRow'

// Tells React that this environment supports `act`. Without it, React logs warnings about updates
// in the test.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Copied from the parent's state at each render, so that the test can compare the field with the
 * form's value.
 */
let time: string
function Row() {
  const [value, setValue] = useState('09:30')
  time = value
  return <TimeRow value={value} onChange={setValue} />
}

test('the fields always show the time that will be saved', async () => {
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  await act(async () => root.render(<Row />))
  const hour = page.querySelector<HTMLInputElement>('[aria-label="Hour"]')!
  // React overrides `value` on the input element itself to track changes. Calling the prototype's
  // setter bypasses that, so React sees the input event as a real change.
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  const type = async (text: string) => {
    await act(async () => {
      write.call(hour, text)
      hour.dispatchEvent(new Event('input', { bubbles: true }))
    })
    return [hour.value, time]
  }
  expect(await type('2')).toEqual(['2', '02:30'])
  // The "4" is refused, so both the field and the time stay at the last valid entry.
  expect(await type('24')).toEqual(['2', '02:30'])
  expect(await type('23')).toEqual(['23', '23:30'])
  await act(async () => root.unmount())
})
