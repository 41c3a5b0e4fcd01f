// Creates a `RemoteSession` with what it needs from the phone and from the connection to the computer.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { clipboard } from '@/platform/clipboard'
import { isIPhone } from '@/platform/isIPhone'
import type { ComputerClient } from '@/tarn/adapter/computerClient'
import { EMERGENCY_STOP_KEY, pendingStopRequestsOf } from '@/tarn/adapter/pendingStops'
import type { HttpAndSocketClient } from '@/tarn/link/platformNetwork'
import { TarnLink } from '@/tarn/link/TarnLink'
import { query } from '@/tarn/link/validatedRequests'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import {
  type EmergencyStopControl,
  RemoteSession,
  type RemoteSessionDependencies,
} from '@/tarn/remote/session/RemoteSession'
import { RemoteBrowserScreen } from '@/tarn/remote/session/remoteBrowserScreen'
import { RemoteDesktopScreen } from '@/tarn/remote/session/remoteDesktopScreen'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { stopEverything, threadsWithBusyAgents } from '@/tarn/stopping/stopEverything'
import { adapterFor } from '../../connection/connectionDependencies'
import { platformNetworkClient } from '../../connection/platformNetworkClient'
import type { ConnectionStore } from '../../connection/useConnection'

/**
 * What a session borrows from the phone. Tests pass their own object to simulate the clock, the
 * network, the clipboard and the state of the app.
 */
interface PhoneDependencies
  extends Pick<RemoteSessionDependencies, 'app' | 'clipboard' | 'hasSmartPunctuation'> {
  network: HttpAndSocketClient
  adapterFor: typeof adapterFor
}

const defaultDependencies: PhoneDependencies = {
  network: platformNetworkClient,
  app: { state: currentAppState, onChange: onAppStateChange },
  clipboard,
  hasSmartPunctuation: isIPhone,
  adapterFor,
}

/**
 * `threadId` is the chat whose browser is shown. For the computer's screen, it is the chat from which the user opened
 * the screen, if any.
 */
export function createRemoteSession(
  { subscribe, value }: ConnectionStore,
  pairing: Pairing | null,
  mode: RemoteScreenMode,
  threadId?: string,
  { network, app, clipboard, hasSmartPunctuation, adapterFor }: PhoneDependencies = defaultDependencies,
): RemoteSession {
  // `command` is read once, when the session is created, whereas `connected` below is read anew on
  // each call.
  const { command } = value()
  // The session runs on the clock of its network, so a test that replaces the network controls
  // both.
  const { clock } = network
  return new RemoteSession(mode, {
    clock,
    app,
    clipboard,
    hasSmartPunctuation,
    connection: {
      isOpen: () => value().connected,
      onChange: subscribe,
      // Without a pairing there is nothing to listen to, but the caller still gets a function with
      // which to unsubscribe.
      onNewConnection: listener => (pairing ? adapterFor(pairing).link.onNewConnection(listener) : () => {}),
    },
    stop: createEmergencyStop(pairing && adapterFor(pairing), threadId),
    // Returns null if there is nothing to show: the phone isn't paired, or a browser is wanted
    // without a chat to which it belongs.
    openScreen(dependencies) {
      if (!pairing) return null
      const { identity } = pairing
      if (mode === 'browser') {
        return threadId ? new RemoteBrowserScreen(dependencies, network, command, identity, threadId) : null
      }
      // The desktop screen gets a factory instead of a link. Each call opens a separate `TarnLink`
      // with the same identity, and whoever called it must end that link with `close`.
      return new RemoteDesktopScreen(dependencies, clock, command, () => {
        const link = new TarnLink(network, identity)
        return {
          query: (...requestArgs) => query(link, ...requestArgs),
          wake: () => link.wake(),
          close: () => link.dispose(),
        }
      })
    },
  })
}

/** `computer` is null if the phone isn't paired. */
function createEmergencyStop(computer: ComputerClient | null, threadId?: string): EmergencyStopControl {
  // Stays null without a computer, which the optional calls below turn into “no pending stop”.
  const pendingStops = computer && pendingStopRequestsOf(computer)
  return {
    // Doesn't wait for the stop to finish. Its progress is read through `pendingStop`.
    press: () => void (computer && stopEverything(computer, { conversationId: threadId })),
    // Null has two causes: no computer is paired, or no stop is recorded under this key.
    pendingStop: () => pendingStops?.snapshot().get(EMERGENCY_STOP_KEY) ?? null,
    isNeeded: () => computer !== null && threadsWithBusyAgents(computer).length > 0,
    onChange(listener) {
      // Listens to two sources, because `pendingStop` depends on the recorded stops and `isNeeded`
      // on the threads. Without a computer both entries are undefined, and the loop below skips
      // them.
      const unsubscribers = [pendingStops?.subscribe(listener), computer?.live.onShell(listener)]
      return () => {
        for (const unsubscribe of unsubscribers) unsubscribe?.()
      }
    },
  }
}
