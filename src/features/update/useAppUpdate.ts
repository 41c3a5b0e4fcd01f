// The state of app updates, for all screens that show it.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { DEFAULT_APP_BUILD_NUMBER, DEFAULT_APP_VERSION } from '@/platform/appUpdater'
import type { AppUpdateManager, AppUpdateState } from './appUpdateManager'

const noop = () => {}
const asyncNoop = async () => {}

/** The state if no `AppUpdateProvider` is mounted: the default value of the context, not a context itself. */
export const FALLBACK_APP_UPDATE_CONTEXT: AppUpdateState = {
  status: 'idle',
  canSelfInstallApk: false,
  currentVersion: DEFAULT_APP_VERSION,
  currentBuildNumber: DEFAULT_APP_BUILD_NUMBER,
  availableManifest: null,
  sourceFeedUrl: null,
  artifactUrl: null,
  downloadedApkPath: null,
  progress: null,
  error: null,
  lastCheckedAt: null,
  sheetOpen: false,
  bannerVisible: false,
  checkForUpdates: async () => undefined,
  openSheet: noop,
  closeSheet: noop,
  dismissBanner: noop,
  snoozeUpdate: noop,
  downloadAndInstall: asyncNoop,
  retryInstall: asyncNoop,
  openPermissionSettings: asyncNoop,
  cancelDownload: asyncNoop,
}

export const AppUpdateContext = createContext<Pick<AppUpdateManager, 'subscribe' | 'snapshot'>>({
  subscribe: () => noop,
  snapshot: () => FALLBACK_APP_UPDATE_CONTEXT,
})

export function useAppUpdate(): AppUpdateState {
  const { subscribe, snapshot } = useContext(AppUpdateContext)
  return useSyncExternalStore(subscribe, snapshot, snapshot)
}
