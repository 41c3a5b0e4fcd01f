// What this build of the app is.
import Constants from 'expo-constants'
import { Platform } from 'react-native'

export const appBuildInfo = {
  version: Constants.expoConfig?.version ?? '',
  platform: Platform.OS,
  /** "test" in builds that measure themselves. */
  variant: (Constants.expoConfig?.extra?.tarnVariant as string | undefined) ?? null,
}
