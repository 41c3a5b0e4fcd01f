// The phone's network as the core takes it.
import { appInfo } from '@/platform/appInfo'
import { loadNativeFetch } from '@/platform/nativeFetch'
import { canSendSocketHeaders, openSocket } from '@/platform/socket'
import { systemClock } from '@/tarn/clock'
import type { LinkNetwork } from '@/tarn/link/network'
import { createPlatformHttp } from '@/tarn/platformFetch'
import { noteHeard } from '@/ui/time/computerClock'

export const phoneNetwork: LinkNetwork = {
  clock: systemClock,
  http: createPlatformHttp({
    clock: systemClock,
    // Wrapped so that the global `fetch` is looked up at each call and isn't called as another
    // object's method.
    standard: (input, init) => fetch(input, init),
    loadNative: loadNativeFetch,
  }),
  openSocket,
  canSendSocketHeaders,
  clientBuild: appInfo.version,
  // Passes the phone's own time from the same moment, so that the two can be compared.
  heardTime: at => noteHeard(at, systemClock.now()),
}
