// Browsers run all code on one thread, so nothing has to be compiled for a second one.
const preset = ['babel-preset-expo', { web: { worklets: false, reanimated: false } }]

// Files that export every component of a library. Without lazy imports, rendering the first component would run the
// code of all of them.
const LISTS_OF_VIEWS =
  /(node_modules\/(react-native-web\/dist|react-native-screens\/lib\/module)\/index\.js|src\/platform\/libraries\/animated\.ts)$/
const isListOfViews = file => LISTS_OF_VIEWS.test(file ?? '')
const runAtFirstUse = ['@babel/plugin-transform-modules-commonjs', { lazy: () => true }]

module.exports = api => {
  api.cache(true)
  return { presets: [preset], overrides: [{ test: isListOfViews, plugins: [runAtFirstUse] }] }
}
