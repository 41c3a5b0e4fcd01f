// Wraps the whole app and gives every screen the connection. There is one for the app's whole life.
import { type ReactNode, useEffect, useState } from 'react'
import { notifications } from '@/platform/notifications'
import { Connection, type ConnectionFacilities } from './connection'
import { followOtherWindows } from './followOtherWindows'
import { followPairingLinks } from './incomingPairingLinks'
import { pairingEnd } from './pairingEnd'
import { thisPhone } from './thisPhone'
import { ConnectionContext } from './useConnection'

interface Props {
  children: ReactNode
  phone?: ConnectionFacilities
}

export function ConnectionProvider({ children, phone = thisPhone }: Props) {
  const [connection] = useState(() => new Connection(phone))
  useEffect(() => {
    const letGo = connection.start()
    const stops = [
      letGo,
      followPairingLinks(connection.openLink),
      followOtherWindows(connection, letGo),
      // They name chats, and say what was said there.
      pairingEnd.subscribe(() => void notifications.takeAllBack()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connection])
  return <ConnectionContext value={connection}>{children}</ConnectionContext>
}
