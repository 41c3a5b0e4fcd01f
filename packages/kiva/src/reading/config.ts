// Reads the configuration of a diagram. Invalid values aren't errors: they are replaced by defaults.
import type { DiagramConfig } from '../contract/options.ts'

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Creates a record without a prototype, so that "constructor" and "__proto__" are ordinary keys. */
export function createRecordWithoutPrototype(): Record<string, unknown> {
  return Object.create(null) as Record<string, unknown>
}

/** Merges `source` into `target`. Nested records are copied and merged recursively, all other values are replaced. */
export function mergeConfig(target: Record<string, unknown>, source: DiagramConfig): Record<string, unknown> {
  for (const [key, value] of Object.entries(source)) {
    if (key === '__proto__' || key === 'constructor' || key === 'prototype') continue
    if (isPlainObject(value)) {
      const inner = target[key]
      target[key] = mergeConfig(isPlainObject(inner) ? inner : createRecordWithoutPrototype(), value)
    } else target[key] = value
  }
  return target
}

/** Returns the configuration of a diagram type, or an empty record if there is none. */
export function readConfigSection(config: DiagramConfig, name: string): DiagramConfig {
  const section = readConfigValue(config, name)
  return isPlainObject(section) ? section : {}
}

/** Returns undefined for inherited properties, such as "constructor". */
export function readConfigValue(section: DiagramConfig, key: string): unknown {
  return Object.hasOwn(section, key) ? section[key] : undefined
}

/** Returns a distance or width above 0, capped at 2000. Returns `fallback` if the configured value isn't valid. */
export function readConfigSize(section: DiagramConfig, key: string, fallback: number): number {
  const value = readConfigValue(section, key)
  return typeof value === 'number' && value > 0 ? Math.min(value, 2000) : fallback
}

/** Returns a number capped at `max`. Returns `fallback` if the configured value is below `min` or isn't a number. */
export function readConfigNumber(
  section: DiagramConfig,
  key: string,
  fallback: number,
  min: number,
  max: number,
): number {
  const value = readConfigValue(section, key)
  return typeof value === 'number' && value >= min ? Math.min(value, max) : fallback
}

/** Like `readConfigNumber`, but returns `fallback` if the number is above `max`. */
export function readConfigNumberInRange(
  section: DiagramConfig,
  key: string,
  fallback: number,
  min: number,
  max: number,
): number {
  const value = readConfigValue(section, key)
  return typeof value === 'number' && value >= min && value <= max ? value : fallback
}

export function clampToRange(value: number, min: number, max: number): number {
  if (value < min) return min
  return Math.min(value, max)
}

/** Converts a value of unknown type to text. `String` throws for records that have no working `toString` method. */
export function configValueToText(value: unknown): string {
  if (Array.isArray(value)) return value.map(item => (item == null ? '' : configValueToText(item))).join(',')
  return isPlainObject(value) ? '[object Object]' : String(value)
}
