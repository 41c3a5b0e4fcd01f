// What the connection needs from the phone: network, clock, stores, and dialogs that ask the user.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { deviceName } from '@/platform/deviceName'
import { linkingApi } from '@/platform/linkingApi'
import { onNetworkChange } from '@/platform/networkChange'
import { randomUuid } from '@/platform/random'
import { secureStore } from '@/platform/secureStore'
import { appKeyValueStore } from '@/platform/store'
import { uploadFile } from '@/platform/uploadFile'
import { ComputerAdapterRegistry } from '@/tarn/adapter/adapterRegistry'
import { TarnLink } from '@/tarn/link/TarnLink'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import { ComputerStores } from '@/tarn/perComputerStorage'
import { setInvalidDataLogger } from '@/tarn/shapes/shapes'
import { TurnCache } from '@/tarn/turns/turnCache'
import { noteOpenWork, openProbeNow, timeBuild } from '@/ui/perf/chatOpenTimingProbe'
import { isComputerTimeKnown, resetClockOffset, toComputerTime } from '@/ui/time/computerClock'
import { confirmPairing } from './confirmPairing'
import type { ComputerConnectionDependencies } from './connection'
import { platformNetworkClient } from './platformNetworkClient'

const { clock, http } = platformNetworkClient

// biome-ignore lint/suspicious/noConsole: there is no log file, and these lines contain nothing secret
const log = (line: string) => console.warn(line)
setInvalidDataLogger(log)

/** The last turns of recent chats, stored for each computer. */
export const turnCache = new TurnCache(appKeyValueStore, (label, work) => {
  const start = openProbeNow()
  const result = work()
  if (start) noteOpenWork(label, openProbeNow() - start)
  return result
})

/** Data of each computer that screens can show before the computer responds. */
export const computerStores = new ComputerStores(appKeyValueStore)

export const connectionDependencies: ComputerConnectionDependencies = {
  clock,
  http,
  newId: randomUuid,
  phoneName: deviceName,
  computerAdapters: new ComputerAdapterRegistry(
    {
      clock,
      isInBackground: () => currentAppState() !== 'active',
      computerTime: toComputerTime,
      isComputerTimeKnown,
      newId: randomUuid,
      openLink(credentials) {
        resetClockOffset()
        return new TarnLink(platformNetworkClient, credentials)
      },
      computerStoreOf: origin => computerStores.of(origin),
      fetch: http.platformFetch,
      upload: uploadFile,
      timeBuild,
    },
    () => FEATURE_MODULES,
  ),
  pairingStore: new PairingStore(appKeyValueStore, secureStore),
  app: { state: currentAppState, onChange: onAppStateChange },
  onNetworkChange,
  confirmPairing,
  appOrigin: linkingApi.appOrigin,
  repeatsLaunchLink: linkingApi.repeatsLaunchLink,
  forgetComputer(fingerprint, keepsChoices) {
    turnCache.tryClearDesktopTurns(fingerprint)
    computerStores.clear(fingerprint, keepsChoices)
  },
  log,
}

/** Creates the id of a request that a screen may send several times. The id lets the computer recognize repetitions. */
export const makeCommandId = randomUuid

/** For the few screens that subscribe to something on the computer themselves. */
export const adapterFor = (pairing: Pairing) => connectionDependencies.computerAdapters.adapterFor(pairing)
