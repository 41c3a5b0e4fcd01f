// Whether a text field may take the focus without being touched. Never on phones, where this would open the keyboard.

export const canAutoFocus = (): boolean => false

/**
 * On phones, this never calls the function, because a text field may not take the focus there. Returns a function that
 * does nothing.
 */
export const focusFieldOnUserActivity =
  (_focusField: () => void): (() => void) =>
  () => {}
