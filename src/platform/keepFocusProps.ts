// For what is tapped while a field is being typed into. Phones leave the focus where it is by themselves.
export const keepTextFieldFocusedProps: object = {}
