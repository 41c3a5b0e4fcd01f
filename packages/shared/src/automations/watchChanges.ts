// Decides whether a new reading of the watched sources is a change for which an automation should run. The caller has
// to store the returned state, and pass it in at the next check.

import type { PredicateValue, WatchStateRule } from './task.ts'
import { getField, numberIn, type WatchRecord } from './watchFilters.ts'
import { parseWatchDurationMs } from './watchTimes.ts'

export interface WatchDetectorState {
  lastFingerprint?: unknown
  lastRecord?: WatchRecord
  seenKeys?: readonly string[]
  /** False after a rule with `rearmAt` has fired, until the value has returned to `rearmAt`. */
  armed?: boolean
  /** Number of readings in a row that were beyond the limit. */
  consecutive?: number
  lastValue?: PredicateValue
}

interface ChangeCheckInput {
  stateRule?: WatchStateRule
  prevState?: WatchDetectorState
  /** The newest record first. */
  records: readonly WatchRecord[]
  /** Any value that changes whenever the reading does. */
  fingerprint: unknown
  nowMs?: number
}

export interface WatchDetectorResult {
  changed: boolean
  /** The records that caused the change. */
  records: WatchRecord[]
  changedFields: string[]
  nextState: WatchDetectorState
  /** For logs and agents, always in English. */
  summary: string
}

const MAX_SEEN_KEYS = 2000

/** The result of a single rule, without the fields that are the same for all rules. */
interface RuleResult {
  records?: readonly WatchRecord[]
  fields?: readonly string[]
  stateUpdate?: WatchDetectorState
  summary: string
}

/** Returns undefined for a rule that this version doesn't know. */
export function evaluateStatefulWatchDetector(input: ChangeCheckInput): WatchDetectorResult | undefined {
  const { prevState = {}, fingerprint } = input
  const finding = applyRule(input, prevState)
  return (
    finding && {
      changed: finding.records !== undefined,
      records: [...(finding.records ?? [])],
      changedFields: [...(finding.fields ?? [])],
      nextState: { ...prevState, ...finding.stateUpdate, lastFingerprint: fingerprint },
      summary: finding.summary,
    }
  )
}

function applyRule(input: ChangeCheckInput, before: WatchDetectorState): RuleResult | undefined {
  const { stateRule: rule, records, fingerprint, nowMs = Date.now() } = input
  const latest = records[0] ?? null
  if (!rule) {
    const isSame =
      before.lastFingerprint === undefined ? !records.length : before.lastFingerprint === fingerprint
    return isSame
      ? { summary: 'No source changes since last run.' }
      : { records, summary: `${records.length} item(s) changed.` }
  }
  switch (rule.op) {
    case 'latest':
      return latest === null
        ? { stateUpdate: { lastRecord: null }, summary: 'No records returned.' }
        : { records: [latest], stateUpdate: { lastRecord: latest }, summary: 'Latest snapshot captured.' }
    case 'new_items':
      return findNewItems(rule.keyField ?? 'id', records, before.seenKeys ?? [])
    case 'diff':
      return findChangedFields(rule.watch, latest, before.lastRecord)
    case 'crossed':
      return checkThreshold(rule, latest, before)
    case 'transition':
      return checkTransition(rule, latest, before.lastValue)
    case 'stale': {
      const limit = nowMs - parseWatchDurationMs(rule.olderThan)
      const old = records.filter(record => parseTime(getField(record, rule.timeField)) < limit)
      return old.length
        ? {
            records: old,
            fields: [rule.timeField],
            summary: `${old.length} stale item(s) older than ${rule.olderThan}.`,
          }
        : { summary: `No items older than ${rule.olderThan}.` }
    }
  }
}

function findNewItems(
  keyField: string,
  records: readonly WatchRecord[],
  previousKeys: readonly string[],
): RuleResult {
  const seen = new Set(previousKeys)
  const present = new Set<string>()
  const newItems = records.filter(record => {
    const key = keyOf(record, keyField)
    present.add(key)
    const isNew = !seen.has(key)
    seen.add(key)
    return isNew
  })
  // Drop the oldest keys, but keep those of items that still exist. Without its key, such an item would count as new at
  // every check.
  let excessKeyCount = seen.size - MAX_SEEN_KEYS
  const seenKeys = [...seen].filter(key => excessKeyCount <= 0 || present.has(key) || !excessKeyCount--)
  const stateUpdate = { seenKeys }
  return newItems.length
    ? { records: newItems, stateUpdate, summary: `${newItems.length} new item(s) detected.` }
    : { stateUpdate, summary: 'No unseen items since last check.' }
}

function keyOf(record: WatchRecord, keyField: string): string {
  const key = getField(record, keyField) ?? getField(record, 'id') ?? getField(record, 'key') ?? record
  return typeof key === 'object' ? JSON.stringify(key) : String(key)
}

function findChangedFields(
  watched: readonly string[] | undefined,
  latest: WatchRecord,
  before: WatchRecord,
): RuleResult {
  if (latest === null) return { summary: 'No snapshot available for field diff.' }
  const stateUpdate = { lastRecord: latest }
  const fields = watched ?? [...new Set([...fieldNamesOf(before), ...fieldNamesOf(latest)])]
  if (before === undefined || before === null)
    return {
      records: [latest],
      fields,
      stateUpdate,
      summary: `Initial snapshot recorded (${fields.join(', ')}).`,
    }
  const changed = fields.filter(
    field => JSON.stringify(getField(before, field)) !== JSON.stringify(getField(latest, field)),
  )
  return changed.length
    ? {
        records: [latest],
        fields: changed,
        stateUpdate,
        summary: `Watched fields changed: ${changed.join(', ')}.`,
      }
    : { stateUpdate, summary: `Watched fields unchanged (${fields.join(', ')}).` }
}

const fieldNamesOf = (record: WatchRecord): string[] =>
  typeof record === 'object' && record !== null ? Object.keys(record) : []

function checkThreshold(
  rule: Extract<WatchStateRule, { op: 'crossed' }>,
  latest: WatchRecord,
  before: WatchDetectorState,
): RuleResult {
  const { field, below, above, rearmAt, forTicks = 1 } = rule
  const value = numberIn(getField(latest, field))
  if (value === null) return { summary: `Metric "${field}" is missing or non-numeric.` }
  const wasArmed = before.armed ?? true
  const hasReturned = rearmAt !== undefined && (below === undefined ? value <= rearmAt : value >= rearmAt)
  const isArmed = wasArmed || hasReturned
  const isBeyondLimit = (below !== undefined && value < below) || (above !== undefined && value > above)
  const consecutive = isArmed && isBeyondLimit ? (wasArmed ? (before.consecutive ?? 0) : 0) + 1 : 0
  const fires = isArmed && consecutive >= forTicks
  const stateUpdate = {
    armed: fires && rearmAt !== undefined ? false : isArmed,
    consecutive,
    lastRecord: latest,
  }
  return fires
    ? { records: [latest], fields: [field], stateUpdate, summary: `${field}=${value} crossed threshold.` }
    : { stateUpdate, summary: `${field}=${value} did not trigger threshold check.` }
}

function checkTransition(
  { field, to }: Extract<WatchStateRule, { op: 'transition' }>,
  latest: WatchRecord,
  previousValue: PredicateValue | undefined,
): RuleResult {
  if (latest === null) return { summary: 'No record available for state transition check.' }
  const rawValue = getField(latest, field)
  const value = typeof rawValue === 'object' || rawValue === undefined ? null : (rawValue as PredicateValue)
  const stateUpdate = { lastValue: value, lastRecord: latest }
  return value === to && previousValue !== value
    ? { records: [latest], fields: [field], stateUpdate, summary: `${field} transitioned to ${to}.` }
    : { stateUpdate, summary: `${field} (${value}) did not transition to ${to}.` }
}

/** Returns NaN for an invalid time. NaN is never less than the limit, so the record doesn't count as stale. */
function parseTime(value: unknown): number {
  return typeof value === 'number' ? value : typeof value === 'string' ? Date.parse(value) : Number.NaN
}
