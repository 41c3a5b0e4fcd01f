// What a browser loads behind its first frame, as one script: every page but the home of the chats, with all that
// only these pages need.
import './platform/keyboardFocus.web'

export const lazyLoadedPages = require.context(
  './routes',
  true,
  /^\.\/(?!index\.|pair\.|\+|_layout\.|.*\/_layout\.)/,
)
