// All pages that a browser loads after its first frame, as one script. It also contains the modules that only these
// pages need.
import './platform/keyboardFocus.web'

export const deferredPages = require.context(
  './routes',
  true,
  /^\.\/(?!index\.|pair\.|\+|_layout\.|.*\/_layout\.)/,
)
