// @vitest-environment happy-dom
import { act, createRef } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { messageCompositionFor } from '../messageCompositionHooks'
import { ComposerField } from './ComposerField'

// Renders the real field into happy-dom with a fixed window height and a keyboard height that the
// test sets, then reads the `maxHeight` that the textarea gets.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Hoisted above the imports, so that the height is in place before the imported modules load, and
 * so that the mock below can use `phone`.
 */
const phone = vi.hoisted(() => {
  Object.defineProperty(document.documentElement, 'clientHeight', { value: 667 })
  return { keyboard: 0 }
})
vi.mock('@/platform/keyboard', async original => ({
  ...(await original<object>()),
  useKeyboardHeight: () => phone.keyboard,
}))

test('a long draft shrinks to make room for a question if the keyboard leaves little space', async () => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const heightWith = async (keyboard: number, hasQuestion: boolean) => {
    phone.keyboard = keyboard
    const otherProps = { placeholder: '', locked: false, expanded: true, editable: true }
    const callbacks = { onFocus() {}, onBlur() {}, onPressIn() {} }
    // A new key mounts a fresh field for each case, so nothing carries over from the last one.
    const key = `${keyboard} ${hasQuestion}`
    await act(async () =>
      root.render(
        <ComposerField
          key={key}
          composition={messageCompositionFor('chat')}
          input={createRef()}
          hasQuestion={hasQuestion}
          {...otherProps}
          {...callbacks}
        />,
      ),
    )
    return host.querySelector('textarea')?.style.maxHeight
  }
  expect(await heightWith(0, true)).toBe('160px')
  // The same keyboard without a question leaves the limit alone.
  expect(await heightWith(260, false)).toBe('160px')
  // 667 - 260 leaves 407, less than three times 160, so the field counts as crowded and falls back
  // to its minimum.
  expect(await heightWith(260, true)).toBe('68px')
  await act(async () => root.unmount())
})
