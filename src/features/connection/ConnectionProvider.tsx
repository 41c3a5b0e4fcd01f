// Wraps the whole app and provides the app's only `ComputerConnection` to all screens.
import { type ReactNode, useEffect, useState } from 'react'
import { mediaFileDownloader } from '@/platform/mediaFiles'
import { notifications } from '@/platform/notificationsApi'
import { ComputerConnection, type ComputerConnectionDependencies } from './connection'
import { connectionDependencies } from './connectionDependencies'
import { onPairingLink } from './onPairingLink'
import { pairingEndListeners } from './pairingEndListeners'
import { syncPairingWithOtherWindows } from './syncPairingWithOtherWindows'
import { ConnectionContext } from './useConnection'

interface ConnectionProviderProps {
  children: ReactNode
  dependencies?: ComputerConnectionDependencies
}

export function ConnectionProvider({
  children,
  dependencies = connectionDependencies,
}: ConnectionProviderProps) {
  const [connection] = useState(() => new ComputerConnection(dependencies))
  useEffect(() => {
    const stopConnection = connection.start()
    const stops = [
      stopConnection,
      onPairingLink(connection.openLink),
      syncPairingWithOtherWindows(connection, stopConnection),
      // Notifications contain the names and messages of chats, so remove them when the pairing ends.
      pairingEndListeners.subscribe(() => void notifications.clearAll()),
      // Not in `mediaCaches.ts`, because that module isn't loaded until a picture is shown.
      pairingEndListeners.subscribe(() => mediaFileDownloader.deleteAllFiles()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connection])
  return <ConnectionContext value={connection}>{children}</ConnectionContext>
}
