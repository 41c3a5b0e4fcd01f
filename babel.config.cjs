// A browser runs everything in one place: nothing there has to be compiled for a second one.
const preset = ['babel-preset-expo', { web: { worklets: false, reanimated: false } }]

// These files name every view there is, and would run them all for the first one that is drawn.
const LISTS_OF_VIEWS =
  /(node_modules\/(react-native-web\/dist|react-native-screens\/lib\/module)\/index\.js|src\/platform\/libraries\/animated\.ts)$/
const isListOfViews = file => LISTS_OF_VIEWS.test(file ?? '')
const runAtFirstUse = ['@babel/plugin-transform-modules-commonjs', { lazy: () => true }]

module.exports = api => {
  api.cache(true)
  return { presets: [preset], overrides: [{ test: isListOfViews, plugins: [runAtFirstUse] }] }
}
