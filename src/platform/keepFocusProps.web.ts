// Props for buttons that are pressed while the user is typing in a text field. In a browser, pressing a button would
// otherwise take the focus from the field and close the keyboard.
export const keepTextFieldFocusedProps: object = { onMouseDown: (event: Event) => event.preventDefault() }
