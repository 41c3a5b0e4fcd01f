// Reads what came over the link: nothing there is certain until it was looked at.
export type WireRecord = Readonly<Record<string, unknown>>

const EMPTY: WireRecord = Object.freeze({})

export function isRecord(value: unknown): value is WireRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** An empty record when the value is none, so that its fields read as absent. */
export function recordOf(value: unknown): WireRecord {
  return isRecord(value) ? value : EMPTY
}
