// Phones build a place's page for each visit: none stands ahead of the router.
export const showAhead = (_address: string): (() => void) | null => null
