// A module runs when something of it is first used, not when the file that names it does: the first frame waits
// for nothing that it does not draw.
const { existsSync, readdirSync } = require('node:fs')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
})

// A browser moves views with src/platform/browserMotion. Libraries that only try for these do without them there;
// one that needs them stops the build.
const PHONE_MOTION = new Set(['react-native-reanimated', 'react-native-worklets'])
// What libraries do before the first frame of a browser, and ours do when it is needed.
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

// A browser knows every address before it has the code of its page (src/browserPages.tsx).
process.env.EXPO_PUBLIC_PAGES = readdirSync(`${__dirname}/src/routes`, { recursive: true })
  .filter(file => file.endsWith('.tsx'))
  .map(file => `./${file.replaceAll('\\', '/')}`)
  .sort()
  .join('|')

module.exports = config
