// Whether a field may take the focus without having been touched. On phones the keyboard would come with it.

export const canAutoFocus = (): boolean => false

/** Until the result is called. */
export const whenReadyToAutoFocus =
  (_focusField: () => void): (() => void) =>
  () => {}
