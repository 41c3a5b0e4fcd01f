// The browser's twin.
import type { PressableProps } from 'react-native'

let selectedText = ''

// Not with the wish for the menu: a Mac selects a word for that.
const props: object = {
  onPointerDown(press: PointerEvent) {
    selectedText = press.pointerType === 'mouse' && isOnSelection(press) ? String(getSelection()).trim() : ''
  },
}
export const captureSelectionOnPressProps: PressableProps = props

/** Once: the next menu may come without a press. */
export function takeCapturedSelection(): string {
  const text = selectedText
  selectedText = ''
  return text
}

function isOnSelection({ clientX: x, clientY: y }: PointerEvent): boolean {
  const selection = getSelection()
  const boxes = selection?.rangeCount ? [...selection.getRangeAt(0).getClientRects()] : []
  return boxes.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
}
