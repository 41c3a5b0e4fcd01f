// Describes this build of the app, for example in problem reports.
import Constants from 'expo-constants'
import { Platform } from 'react-native'

export const appBuildInfo = {
  version: Constants.expoConfig?.version ?? '',
  platform: Platform.OS,
  /** "test" in builds that measure their own performance. Set as `extra.tarnVariant` in `app.json`. */
  variant: (Constants.expoConfig?.extra?.tarnVariant as string | undefined) ?? null,
}
