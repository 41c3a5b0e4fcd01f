// Props for buttons that are pressed while the user is typing in a text field. On phones, the field keeps the focus by
// itself.
export const keepTextFieldFocusedProps: object = {}
