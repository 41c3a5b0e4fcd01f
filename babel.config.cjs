// A browser runs everything in one place: nothing there has to be compiled for a second one.
const preset = ['babel-preset-expo', { web: { worklets: false, reanimated: false } }]

// This file names every view there is, and would run them all for the first one that is drawn.
const isListOfViews = file => !!file?.endsWith('node_modules/react-native-web/dist/index.js')
const runAtFirstUse = ['@babel/plugin-transform-modules-commonjs', { lazy: () => true }]

module.exports = api => {
  api.cache(true)
  return { presets: [preset], overrides: [{ test: isListOfViews, plugins: [runAtFirstUse] }] }
}
