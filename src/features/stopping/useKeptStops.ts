// A stop outlives the app: one that the computer hasn't confirmed is pressed again at the next start. It ends the work
// that was meant, and none that began since.
import { useEffect, useRef } from 'react'
import { EVERYTHING, type PressedStop } from '@/tarn/adapter/stops'
import { flag, list, number, or, record, text } from '@/tarn/shapes/shapes'
import { stopEverything } from '@/tarn/stopping/stopEverything'
import { keepEmergencyStop } from '../connection/keptEmergencyStop'
import { adapterFor, computerMemory } from '../connection/thisPhone'
import { useConnection } from '../connection/useConnection'

const kept = list(record({ key: text, pressedAt: number, isAnswered: or(flag, false) }))
const NAME = 'stops'
/** Nobody waits for an older one. */
const LONGEST_MS = 12 * 3_600_000

export function useKeptStops(stops: ReadonlyMap<string, PressedStop>): void {
  const { pairing, command } = useConnection()
  /** The keys of those that this window keeps. Null until the app has looked what an earlier run left. */
  const own = useRef<ReadonlySet<string> | null>(null)
  useEffect(() => {
    if (!pairing) return
    const memory = computerMemory.of(pairing.desktop.fingerprint)
    const stored = (memory.read(NAME, kept) ?? []).filter(
      ({ pressedAt }) => Math.abs(Date.now() - pressedAt) <= LONGEST_MS,
    )
    if (!own.current) {
      own.current = new Set(stored.map(({ key }) => key))
      for (const { key, pressedAt, isAnswered } of stored) {
        const [, kind, id = ''] = /^(\w+):(.*)$/.exec(key) ?? []
        if (stops.has(key)) continue
        if (key === EVERYTHING) void stopEverything(adapterFor(pairing), { pressedAt, isAnswered })
        else if (kind === 'chat') void command('session.cancel', { conversationId: id, pressedAt })
        else if (kind === 'room') void command('tarnbot.room.cancel', { roomId: id, pressedAt })
        else if (kind === 'run') void command('automations.cancelRun', { runId: id })
      }
      return
    }
    // Also one that is confirmed.
    keepEmergencyStop(pairing.desktop.fingerprint)
    const before = own.current
    own.current = new Set(stops.keys())
    const ofOthers = stored.filter(({ key }) => !before.has(key) && !stops.has(key))
    const ofThis = [...stops].map(([key, { pressedAt, left }]) => ({
      key,
      pressedAt,
      isAnswered: left?.control === false,
    }))
    memory.keep(NAME, [...ofOthers, ...ofThis])
  }, [stops, pairing, command])
}
