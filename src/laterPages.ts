// All pages that aren't part of the first script that a browser loads, as a second one. It also contains the modules
// that only these pages need. It is loaded after the first frame, or before it if the app opens at one of these pages.
import './platform/keyboardFocus.web'

export const deferredPages = require.context(
  './routes',
  true,
  /^\.\/(?!index\.|pair\.|\+|_layout\.|.*\/_layout\.)/,
)
