// The browser's twin: every scroll counts as a drag there, also that of a list which grows shorter as one types, and
// the field would lose the focus after its first letter.
export const KEYBOARD_DISMISS_MODE = 'none' as const
