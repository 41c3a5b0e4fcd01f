// The browser's twin: a mouse button, and a touch that becomes one, would take the focus, and close the keyboard.
export const keepTextFieldFocusedProps: object = { onMouseDown: (event: Event) => event.preventDefault() }
