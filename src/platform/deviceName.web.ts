// Browsers have no device name. The computer identifies them by their user agent.
export function deviceName(): string | null {
  return null
}
