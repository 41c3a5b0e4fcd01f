// The phone's network functions, in the form that `TarnLink` needs.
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
    standard: (input, init) => fetch(input, init),
    loadNative: loadNativeFetch,
  }),
  openSocket,
  canSendSocketHeaders,
  clientBuild: appBuildInfo.version,
  onServerTime: at => updateClockOffset(at, systemClock.now()),
}
