// Starts the platform's networking before the connection to the computer needs it.
import { platformNetworkClient } from '@/features/connection/platformNetworkClient'

const UNREACHABLE_URL = 'ws://warm-up.invalid/'

function openWarmUpSocket(): void {
  if (typeof WebSocket === 'undefined') return
  try {
    const socket = new WebSocket(UNREACHABLE_URL)
    socket.onerror = () => {}
    socket.onclose = () => {}
  } catch {
    // Without the warm-up, the first real socket only takes a little longer to open.
  }
}

// Use the phone's native HTTP client, on iOS, too.
platformNetworkClient.http.setAndroidFetchEnabled(true)
openWarmUpSocket()
