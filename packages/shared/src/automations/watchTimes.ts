// Times in watch rules: durations such as "90m", and placeholders such as "{{now:iso}}" in the arguments of connector
// tools.

const UNITS: Readonly<Record<string, number>> = { s: 1000, m: 60_000, h: 3_600_000, d: 86_400_000 }

/** Returns 0 for an invalid duration. */
export function parseWatchDurationMs(duration: string): number {
  const [, amount, unit] = /^(\d+(?:\.\d+)?)\s*([smhd])$/i.exec(duration.trim()) ?? []
  return amount && unit ? Math.round(Number(amount) * UNITS[unit.toLowerCase()]!) : 0
}

export interface WatchTemplateContext {
  now: string
  /** When the automation last ran successfully. */
  lastSuccessAt?: string
}

const PLACEHOLDER = /\{\{\s*(last_success|now)\s*:\s*(iso|unix|unix_ms)\s*\}\}/gi
const ONLY_PLACEHOLDER = new RegExp(`^${PLACEHOLDER.source}$`, 'i')

/**
 * Replaces the placeholders in all texts of a value. A text that is only a placeholder becomes the placeholder's value,
 * which may be a number.
 */
export function resolveWatchTemplateArgs(toolArgs: unknown, context: WatchTemplateContext): unknown {
  if (typeof toolArgs === 'string') {
    const [, source, format] = ONLY_PLACEHOLDER.exec(toolArgs) ?? []
    if (source && format) return timestamp(source, format, context)
    return toolArgs.replace(PLACEHOLDER, (_, source: string, format: string) =>
      String(timestamp(source, format, context)),
    )
  }
  if (Array.isArray(toolArgs)) return toolArgs.map(item => resolveWatchTemplateArgs(item, context))
  if (typeof toolArgs !== 'object' || toolArgs === null) return toolArgs
  return Object.fromEntries(
    Object.entries(toolArgs).map(([name, item]) => [name, resolveWatchTemplateArgs(item, context)]),
  )
}

function timestamp(source: string, format: string, { now, lastSuccessAt }: WatchTemplateContext) {
  const parsedTime = Date.parse(source.toLowerCase() === 'now' ? now : (lastSuccessAt ?? now))
  const time = Number.isNaN(parsedTime) ? Date.now() : parsedTime
  if (format.toLowerCase() === 'iso') return new Date(time).toISOString()
  return format.toLowerCase() === 'unix' ? Math.floor(time / 1000) : time
}
