// Small edits inside nested data. Only the objects and lists along the path are copied.
import { isRecord, type UnknownRecord } from '../tools/payloadValues'

export interface PathEdit {
  /** Strings are names of fields, whole numbers are indexes in lists. */
  path: readonly (string | number)[]
  /** Sets the value at the end of the path. */
  value?: unknown
  /** Appends to the text at the end of the path, which must have the length `from`. */
  append?: string
  from?: number
  /** Removes the field or list item at the end of the path. */
  remove?: boolean
}

/** Throws if the edit doesn't match the value. */
export function editValue(immutableValue: unknown, pathEdit: PathEdit): unknown {
  return editAt(immutableValue, pathEdit, 0)
}

function editAt(value: unknown, edit: PathEdit, depth: number): unknown {
  const key = edit.path[depth]
  if (key === undefined) return applyToTarget(value, edit)
  const isLastKey = depth === edit.path.length - 1
  const removes = isLastKey && edit.remove === true
  const creates = isLastKey && edit.value !== undefined

  if (Array.isArray(value) && isValidIndex(key, value.length, creates)) {
    const list = value.slice()
    if (removes) list.splice(key, 1)
    else list[key] = editAt(value[key], edit, depth + 1)
    return list
  }
  if (!isRecord(value) || typeof key !== 'string' || !(creates || Object.hasOwn(value, key))) {
    throw new Error('Transcript path needs a fresh snapshot')
  }
  return removes ? omitKey(value, key) : { ...value, [key]: editAt(value[key], edit, depth + 1) }
}

function applyToTarget(value: unknown, { append, from, value: replacement }: PathEdit): unknown {
  if (append === undefined) return replacement
  if (typeof value !== 'string' || value.length !== from) {
    throw new Error('Transcript append needs a fresh snapshot')
  }
  return value + append
}

function isValidIndex(key: string | number, length: number, creates: boolean): key is number {
  return Number.isInteger(key) && Number(key) >= 0 && (Number(key) < length || (creates && key === length))
}

function omitKey(record: UnknownRecord, key: string): UnknownRecord {
  const { [key]: _, ...rest } = record
  return rest
}
