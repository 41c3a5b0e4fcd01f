// A browser has no name of its own; the computer lists it by its user agent.
export function deviceName(): string | null {
  return null
}
