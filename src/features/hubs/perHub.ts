// What is known of a hub outlives its screens, so that the next one opens with it. It goes with the pairing.
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { Command } from '@/tarn/methods/vocabulary'

/** Makes one for each hub of each computer, when it is first asked for. */
export function perHub<Kept>(make: (adapter: TarnAdapter, command: Command, hubId: string) => Kept) {
  const kept = new WeakMap<TarnAdapter, Map<string, Kept>>()
  return (adapter: TarnAdapter, command: Command, hubId: string): Kept => {
    const ofComputer = kept.get(adapter) ?? new Map<string, Kept>()
    kept.set(adapter, ofComputer)
    const known = ofComputer.get(hubId) ?? make(adapter, command, hubId)
    ofComputer.set(hubId, known)
    return known
  }
}
