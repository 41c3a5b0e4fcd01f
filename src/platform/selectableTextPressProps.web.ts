import type { PressableProps } from 'react-native'

let selectedText = ''

// Read the selected text as soon as the mouse button is pressed. When the menu opens, it is too late, because a Mac has
// then selected the word under the mouse.
const props: object = {
  onPointerDown(press: PointerEvent) {
    selectedText = press.pointerType === 'mouse' && isOnSelection(press) ? String(getSelection()).trim() : ''
  },
}
export const selectableTextPressProps: PressableProps = props

/** Returns the text only once, because the next menu may be opened without a press. */
export function consumeSelectedText(): string {
  const text = selectedText
  selectedText = ''
  return text
}

function isOnSelection({ clientX: x, clientY: y }: PointerEvent): boolean {
  const selection = getSelection()
  const boxes = selection?.rangeCount ? [...selection.getRangeAt(0).getClientRects()] : []
  return boxes.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
}
