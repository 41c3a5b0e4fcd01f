// Test ids by which `showTabPageBeforeNavigation` finds parts of the frame in a browser.

export const SESSION_BODY_TEST_ID = 'session-body'
export const SESSION_FOOTER_TEST_ID = 'session-persistent-footer'

/** Route name of the chat home. */
export const HOME_ROUTE_NAME = 'index'
