// By what the browser finds the pieces of the frame, to show a page before the router has followed.

export const FRAME_BODY_TEST_ID = 'session-body'
export const FRAME_FOOTER_TEST_ID = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME_ROUTE_NAME = 'index'
