// A browser runs everything in one place: nothing there has to be compiled for a second one.
module.exports = api => {
  api.cache(true)
  return { presets: [['babel-preset-expo', { web: { worklets: false, reanimated: false } }]] }
}
