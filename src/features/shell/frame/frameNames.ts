// By what the browser finds the pieces of the frame, to show a page before the router has followed.

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME = 'index'
