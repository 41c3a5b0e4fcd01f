// What a remote screen is lent of the phone and of its connection to the computer.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { clipboard } from '@/platform/clipboard'
import type { Computer } from '@/tarn/adapter/computer'
import { EVERYTHING, stopsOf } from '@/tarn/adapter/stops'
import { ask } from '@/tarn/link/ask'
import type { LinkNetwork } from '@/tarn/link/network'
import { TarnLink } from '@/tarn/link/TarnLink'
import type { Pairing } from '@/tarn/pairing/records'
import { BrowserSurface } from '@/tarn/remote/session/browserSurface'
import { DesktopSurface } from '@/tarn/remote/session/desktopSurface'
import {
  type EmergencyStop,
  RemoteSession,
  type RemoteSessionNeeds,
} from '@/tarn/remote/session/RemoteSession'
import type { RemoteMode } from '@/tarn/remote/session/remoteView'
import { busyThreads, stopEverything } from '@/tarn/stopping/stopEverything'
import { phoneNetwork } from '../../connection/phoneNetwork'
import { adapterFor } from '../../connection/thisPhone'
import type { ConnectionSource } from '../../connection/useConnection'

/**
 * The parts of the phone that a caller can replace, above all the network, which also supplies the
 * session's clock.
 */
interface RemotePhone extends Pick<RemoteSessionNeeds, 'app' | 'clipboard'> {
  network: LinkNetwork
  adapterFor: typeof adapterFor
}

const phoneInHand: RemotePhone = {
  network: phoneNetwork,
  app: { state: currentAppState, onChange: onAppStateChange },
  clipboard,
  adapterFor,
}

/** `threadId` is the chat whose browser is shown, or to whose work the desktop belongs. */
export function newRemoteSession(
  { subscribe, value }: ConnectionSource,
  pairing: Pairing | null,
  mode: RemoteMode,
  threadId?: string,
  { network, app, clipboard, adapterFor }: RemotePhone = phoneInHand,
): RemoteSession {
  // Taken once for the lifetime of the session. `isOpen`, in contrast, asks for the current value
  // on each call.
  const { command } = value()
  const { clock } = network
  return new RemoteSession(mode, {
    clock,
    app,
    clipboard,
    connection: {
      isOpen: () => value().connected,
      onChange: subscribe,
      // Unpaired, there is no link to follow, so the listener is never called and the returned
      // function does nothing.
      onNewWay: listener => (pairing ? adapterFor(pairing).link.onNewWay(listener) : () => {}),
    },
    stop: emergencyStop(pairing && adapterFor(pairing), threadId),
    // Null means that no surface can be opened, either for lack of a pairing or, in browser mode,
    // for lack of a chat.
    openSurface(stage) {
      if (!pairing) return null
      const { identity } = pairing
      if (mode === 'browser') {
        return threadId ? new BrowserSurface(stage, network, command, identity, threadId) : null
      }
      // The surface receives a function that opens a further link under the same identity. That
      // link belongs to the surface, which has to end it with `close`.
      return new DesktopSurface(stage, clock, command, () => {
        const link = new TarnLink(network, identity)
        return {
          ask: (...question) => ask(link, ...question),
          wake: () => link.wake(),
          close: () => link.dispose(),
        }
      })
    },
  })
}

/** `computer` is null while the phone is paired with none. */
function emergencyStop(computer: Computer | null, threadId?: string): EmergencyStop {
  // Null if there is no computer. The members below then report no stop, and pressing does
  // nothing.
  const stops = computer && stopsOf(computer)
  return {
    // Starts the stop without waiting for it. `pressed` tells how far it has got.
    press: () => void (computer && stopEverything(computer, { conversationId: threadId })),
    pressed: () => stops?.snapshot().get(EVERYTHING) ?? null,
    isNeeded: () => computer !== null && busyThreads(computer).length > 0,
    onChange(listener) {
      // The recorded stops change what `pressed` returns, and events from the shell can change
      // which threads are busy, so a listener needs both. Entries are undefined without a
      // computer, hence the optional call at the end.
      const ends = [stops?.subscribe(listener), computer?.live.onShell(listener)]
      return () => {
        for (const end of ends) end?.()
      }
    },
  }
}
