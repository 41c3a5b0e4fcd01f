// The app's configuration is app.json. Only the start bench builds something else: an app with one empty page,
// to compare with.
import type { ConfigContext, ExpoConfig } from 'expo/config'

export default function configure({ config }: ConfigContext): ExpoConfig {
  const root = process.env.TARN_ROUTES
  const plugins = (config.plugins ?? []).map(plugin =>
    root && Array.isArray(plugin) && plugin[0] === 'expo-router'
      ? (['expo-router', { ...plugin[1], root }] as [string, object])
      : plugin,
  )
  return { ...config, plugins } as ExpoConfig
}
