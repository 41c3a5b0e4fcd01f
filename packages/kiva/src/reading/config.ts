// Reads configuration that diagrams bring: a value of the wrong kind is no error, its default holds.
import type { DiagramConfig } from '../contract/options.ts'

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Without a prototype, "constructor" and "__proto__" are names like any other. */
export function createRecordWithoutPrototype(): Record<string, unknown> {
  return Object.create(null) as Record<string, unknown>
}

/** Merges record by record; everything else replaces what was there. `source` is never shared. */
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

/** The section of a diagram type, empty when there is none. */
export function readConfigSection(config: DiagramConfig, name: string): DiagramConfig {
  const section = readConfigValue(config, name)
  return isPlainObject(section) ? section : {}
}

/** Nothing for what a record merely inherits. */
export function readConfigValue(section: DiagramConfig, key: string): unknown {
  return Object.hasOwn(section, key) ? section[key] : undefined
}

/** A distance or a width: above 0, and never more than 2000. */
export function readConfigSize(section: DiagramConfig, key: string, fallback: number): number {
  const value = readConfigValue(section, key)
  return typeof value === 'number' && value > 0 ? Math.min(value, 2000) : fallback
}

/** A number that is at least `min`, and never more than `max`. */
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

/** As `readConfigNumber`, but a number that is too high counts as none at all. */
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

/** A value from outside as text. `String` fails on a record that has, or lacks, a `toString` of its own. */
export function configValueToText(value: unknown): string {
  if (Array.isArray(value)) return value.map(item => (item == null ? '' : configValueToText(item))).join(',')
  return isPlainObject(value) ? '[object Object]' : String(value)
}
