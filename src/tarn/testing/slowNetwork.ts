// A network over which words take their time. What the computer says over a connection comes in order, each message once
// its last letter is through, and all connections share the line.
import type { Stop } from '../clock'
import type { LinkNetwork } from '../link/network'

const TICK_MS = 10

interface Coming {
  letters: number
  arrive: () => void
}

export function slowed(network: LinkNetwork, bitsPerSecond: number): LinkNetwork {
  const lettersPerTick = (bitsPerSecond / 8000) * TICK_MS
  /** What each connection still brings. */
  const connections = new Set<Coming[]>()
  let stop: Stop | null = null
  const tick = () => {
    const busy = [...connections].filter(coming => coming.length > 0)
    for (const coming of busy) {
      let left = lettersPerTick / busy.length
      for (let next = coming[0]; next && left > 0; next = coming[0]) {
        const letters = Math.min(left, next.letters)
        left -= letters
        next.letters -= letters
        if (next.letters > 0) break
        coming.shift()
        next.arrive()
      }
    }
    if (busy.length > 0) return
    stop?.()
    stop = null
  }
  return {
    ...network,
    openSocket(url, headers, events) {
      const coming: Coming[] = []
      connections.add(coming)
      const bring = (letters: number, arrive: () => void) => {
        coming.push({ letters, arrive })
        stop ??= network.clock.every(TICK_MS, tick)
      }
      const socket = network.openSocket(url, headers, {
        opened: () => events.opened(),
        received: text => bring(text.length, () => events.received(text)),
        closed: code => bring(0, () => events.closed(code)),
      })
      return {
        get isOpen() {
          return socket.isOpen
        },
        send: text => socket.send(text),
        close() {
          connections.delete(coming)
          coming.length = 0
          socket.close()
        },
      }
    },
  }
}
