// Phones build a place's page for each visit: none stands ahead of the router.
export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

export const showAhead = (_address: string): (() => void) | null => null
