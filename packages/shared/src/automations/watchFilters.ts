// Filters the records of a watched source. A record must match all rules.
import { compileSafePattern } from './safePattern.ts'
import type { AutomationPredicate } from './task.ts'

/** One item from a watched source, in any format. */
export type WatchRecord = unknown

interface FilteredRecords<Item> {
  matched: Item[]
  droppedCount: number
}

/** Returns the value at a path such as "from.address" or "labels.0". */
export function getField(record: WatchRecord, fieldPath: string): unknown {
  let value = record
  for (const name of fieldPath.split('.')) {
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, name)) return undefined
    value = (value as Record<string, unknown>)[name]
  }
  return value
}

/**
 * Converts a value such as 42 or "42" to a number. Returns null if the value isn't a number, also for booleans and
 * blank texts. An array with one item counts as this item, and an empty array as 0.
 */
export function numberIn(valueToConvert: unknown): number | null {
  if (typeof valueToConvert === 'string' && !valueToConvert.trim()) return null
  const text = Array.isArray(valueToConvert) ? valueToConvert.join() : valueToConvert
  const number = typeof text === 'string' || typeof text === 'number' ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export function evaluateAutomationPredicate(predicate: AutomationPredicate, record: WatchRecord): boolean {
  const { op, value } = predicate
  const fieldValue = getField(record, predicate.field)
  const compares = (condition: (a: number, b: number) => boolean) => {
    const number = numberIn(fieldValue)
    return number !== null && typeof value === 'number' && condition(number, value)
  }
  switch (op) {
    case 'eq':
      return fieldValue === value
    case 'ne':
      return fieldValue !== value
    case 'in':
      return Array.isArray(value) && value.includes(fieldValue as never)
    case 'not_in':
      return Array.isArray(value) && !value.includes(fieldValue as never)
    case 'contains':
      if (Array.isArray(fieldValue)) return fieldValue.includes(value)
      return (
        typeof fieldValue === 'string' &&
        typeof value === 'string' &&
        fieldValue.toLowerCase().includes(value.toLowerCase())
      )
    case 'gt':
      return compares((a, b) => a > b)
    case 'gte':
      return compares((a, b) => a >= b)
    case 'lt':
      return compares((a, b) => a < b)
    case 'lte':
      return compares((a, b) => a <= b)
    case 'exists':
      return (fieldValue !== undefined && fieldValue !== null && fieldValue !== '') === (value !== false)
    case 'matches':
      return (
        typeof value === 'string' &&
        (typeof fieldValue === 'string' ||
          typeof fieldValue === 'number' ||
          typeof fieldValue === 'boolean') &&
        (compileSafePattern(value)?.test(String(fieldValue)) ?? false)
      )
    default:
      // This version doesn't know the operator.
      return false
  }
}

export function evaluateAutomationFilterRules<Item>(
  rules: readonly AutomationPredicate[] | null | undefined,
  records: readonly Item[],
): FilteredRecords<Item> {
  const matched = records.filter(record =>
    (rules ?? []).every(rule => evaluateAutomationPredicate(rule, record)),
  )
  return { matched, droppedCount: records.length - matched.length }
}
