// Runs each module when one of its exports is first used, and not when it is imported. So the first frame only waits
// for the code that it needs.
const { existsSync, readdirSync } = require('node:fs')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
})

// In browsers, src/platform/browserMotion replaces these packages. Libraries that can do without them still work. A
// library that requires them fails the build.
const PHONE_MOTION = new Set(['react-native-reanimated', 'react-native-worklets'])
// Modules of libraries that do unnecessary work before the first frame in browsers, and their replacements in
// src/platform/libraries.
const OURS = new Map([
  ['react-native-web/dist/vendor/react-native/Animated/Animated.js', 'animated.ts'],
  ['expo-router/build/react-navigation/elements/useFrameSize.js', 'frameSize.tsx'],
])
for (const [theirs, ours] of OURS)
  if (!existsSync(`${__dirname}/node_modules/${theirs}`))
    throw new Error(
      `${theirs} has moved: say in metro.config.cjs what src/platform/libraries/${ours} replaces now.`,
    )
config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web' && PHONE_MOTION.has(name)) throw new Error(`${name} is only for phones.`)
  const found = context.resolveRequest(context, name, platform)
  const ours =
    platform === 'web' && OURS.get(found.filePath?.replaceAll('\\', '/').split('/node_modules/').at(-1))
  return ours ? { ...found, filePath: `${__dirname}/src/platform/libraries/${ours}` } : found
}

// Passes the list of all routes to the browser app (src/browserPages.tsx), which needs it before the code of the pages
// is loaded.
process.env.EXPO_PUBLIC_PAGES = readdirSync(`${__dirname}/src/routes`, { recursive: true })
  .filter(file => file.endsWith('.tsx'))
  .map(file => `./${file.replaceAll('\\', '/')}`)
  .sort()
  .join('|')

module.exports = config
