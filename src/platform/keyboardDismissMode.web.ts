// In a browser, any scrolling would count as dragging and close the keyboard. A list of search results scrolls when it
// gets shorter, so the text field would lose the focus after the first letter.
export const KEYBOARD_DISMISS_MODE = 'none' as const
