// The phone's network functions, in the form that `TarnLink` needs.
import { Platform } from 'react-native'
import { appBuildInfo } from '@/platform/appBuildInfo'
import { loadNativeFetch } from '@/platform/nativeFetch'
import { canSendSocketHeaders, openSocket } from '@/platform/socket'
import { systemClock } from '@/tarn/clock'
import type { HttpAndSocketClient } from '@/tarn/link/platformNetwork'
import { createPlatformHttpClient } from '@/tarn/platformHttpClient'
import { updateClockOffset } from '@/ui/time/computerClock'

export const platformNetworkClient: HttpAndSocketClient = {
  clock: systemClock,
  http: createPlatformHttpClient({
    clock: systemClock,
    // Browsers may otherwise return an old version of a file that has changed on the computer.
    standard: (input, init) => fetch(input, Platform.OS === 'web' ? { cache: 'no-store', ...init } : init),
    loadNative: loadNativeFetch,
  }),
  openSocket,
  canSendSocketHeaders,
  clientBuild: appBuildInfo.version,
  onServerTime: at => updateClockOffset(at, systemClock.now()),
}
