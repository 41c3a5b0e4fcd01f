// Starts the platform's network machinery before the link to the computer needs it.
import { phoneNetwork } from '@/features/connection/phoneNetwork'

const UNREACHABLE_URL = 'ws://warm-up.invalid/'

function openWarmUpSocket(): void {
  if (typeof WebSocket === 'undefined') return
  try {
    const socket = new WebSocket(UNREACHABLE_URL)
    socket.onerror = () => {}
    socket.onclose = () => {}
  } catch {
    // The first real socket is then a little slower.
  }
}

phoneNetwork.http.setAndroidFetchEnabled(true)
openWarmUpSocket()
