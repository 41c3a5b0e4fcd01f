// What a remote screen is lent of the phone and of its connection to the computer.
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { clipboard } from '@/platform/clipboard'
import { ask } from '@/tarn/link/ask'
import { TarnLink } from '@/tarn/link/TarnLink'
import type { Pairing } from '@/tarn/pairing/records'
import { BrowserSurface } from '@/tarn/remote/session/browserSurface'
import { DesktopSurface } from '@/tarn/remote/session/desktopSurface'
import { RemoteSession } from '@/tarn/remote/session/RemoteSession'
import type { RemoteMode } from '@/tarn/remote/session/remoteView'
import { phoneNetwork } from '../../connection/phoneNetwork'
import type { ConnectionSource } from '../../connection/useConnection'

export function newRemoteSession(
  { subscribe, value }: ConnectionSource,
  pairing: Pairing | null,
  mode: RemoteMode,
  threadId: string | undefined,
): RemoteSession {
  const { clock } = phoneNetwork
  const { command } = value()
  return new RemoteSession(mode, {
    clock,
    command,
    clipboard,
    connection: { isOpen: () => value().connected, onChange: subscribe },
    app: { state: currentAppState, onChange: onAppStateChange },
    openSurface(stage) {
      if (!pairing) return null
      const { identity } = pairing
      if (mode === 'browser') {
        return threadId ? new BrowserSurface(stage, phoneNetwork, identity, threadId) : null
      }
      const link = new TarnLink(phoneNetwork, identity)
      return new DesktopSurface(stage, clock, command, {
        ask: (...question) => ask(link, ...question),
        wake: () => link.wake(),
        close: () => link.dispose(),
      })
    },
  })
}
