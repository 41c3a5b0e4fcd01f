// Phones build a place's page for each visit: none stands ahead of the router.
export const showPageBeforeNavigation = (_path: string): (() => void) | null => null
