// Phones build a place's page for each visit: none stands ahead of the router.
export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME = 'index'

export const showAhead = (_address: string): (() => void) | null => null
