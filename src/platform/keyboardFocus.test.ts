// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import './keyboardFocus.web'

test('Enter opens a link without an address, and leaves other elements to the browser', () => {
  document.body.innerHTML = '<span role="link"></span><a role="link" href="#a"></a><button></button>'
  const opened = vi.fn()
  document.body.addEventListener('click', ({ target }) => opened((target as Element).localName))
  // Scripted key events don't trigger a browser's own reaction, so a click can only come from the
  // module's key handler. Of the six combinations, only Enter on the `span` causes one.
  for (const element of document.body.children)
    for (const key of ['Enter', ' '])
      element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  expect(opened.mock.calls).toEqual([['span']])
})
