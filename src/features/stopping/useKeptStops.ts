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
  const isRestored = useRef(false)
  useEffect(() => {
    if (!pairing) return
    const memory = computerMemory.of(pairing.desktop.fingerprint)
    if (!isRestored.current) {
      isRestored.current = true
      for (const { key, pressedAt, isAnswered } of memory.read(NAME, kept) ?? []) {
        const [, kind, id = ''] = /^(\w+):(.*)$/.exec(key) ?? []
        if (stops.has(key) || Math.abs(Date.now() - pressedAt) > LONGEST_MS) continue
        if (key === EVERYTHING) void stopEverything(adapterFor(pairing), { pressedAt, isAnswered })
        else if (kind === 'chat') void command('session.cancel', { conversationId: id, pressedAt })
        else if (kind === 'room') void command('tarnbot.room.cancel', { roomId: id, pressedAt })
        else if (kind === 'run') void command('automations.cancelRun', { runId: id })
      }
      return
    }
    // Also one that is confirmed.
    keepEmergencyStop(pairing.desktop.fingerprint)
    memory.keep(
      NAME,
      [...stops].map(([key, { pressedAt, left }]) => ({
        key,
        pressedAt,
        isAnswered: left?.control === false,
      })),
    )
  }, [stops, pairing, command])
}
