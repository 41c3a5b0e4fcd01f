// Test ids by which `startTabPagePreview` finds parts of the frame in a browser.

export const FRAME_BODY_TEST_ID = 'session-body'
export const FRAME_FOOTER_TEST_ID = 'session-persistent-footer'

/** Route name of the chat home. */
export const HOME_ROUTE_NAME = 'index'
