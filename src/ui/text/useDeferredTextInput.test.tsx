// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { afterPaint } from '../activity/afterPaint'
import { useDeferredTextInput } from './useDeferredTextInput'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const nextFrame = () => act(() => new Promise<void>(done => void afterPaint(done)))

/**
 * Assigned whenever `Form` renders, so the test reads the hook's latest result.
 */
let field: ReturnType<typeof useDeferredTextInput>
let setFormText: (text: string) => void

/** A form that doesn't accept uppercase letters. */
function Form() {
  const [text, setText] = useState('')
  field = useDeferredTextInput(text, typed => setText(typed.toLowerCase()))
  setFormText = setText
  return null
}

test('the field shows typed text until the form itself changes it', async () => {
  const root = createRoot(document.createElement('div'))
  await act(() => root.render(<Form />))
  const type = (text: string) => act(() => field.setText(text))

  await type('l')
  await type('la')
  expect(field.text).toBe('la')
  await nextFrame()
  // A letter is typed and deleted before the form hears of it. The form already has 'la', so its
  // value doesn't change, and `flush` itself has to note that the text is accepted. Otherwise the
  // form's own change below wouldn't show.
  await type('lab')
  await type('la')
  await nextFrame()
  await act(() => setFormText('changed on the computer'))
  expect(field.text).toBe('changed on the computer')
  // The form stores 'lamp'. That differs from the typed text, but mustn't be taken for a change by
  // the form itself.
  await type('Lamp')
  await nextFrame()
  expect(field.text).toBe('Lamp')
  await act(() => root.unmount())
})
