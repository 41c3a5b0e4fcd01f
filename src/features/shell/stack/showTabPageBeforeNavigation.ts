// On phones, the page of a tab isn't mounted until the user opens it, so it can't be shown early.
export const showTabPageBeforeNavigation = (_path: string): (() => void) | null => null
