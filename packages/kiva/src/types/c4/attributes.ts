// Applies the attributes of a statement to the elements, boundaries and relations of a C4 diagram.
import {
  type C4Attribute,
  type C4Boundary,
  type C4ElementAttributeName,
  type C4NamedAttribute,
  type C4Rel,
  type C4RelationAttributeName,
  type C4Shape,
  elementAttributeNames,
  relationAttributeNames,
} from './c4ModelTypes.ts'

type ElementOrBoundary = C4Shape | C4Boundary
type TextFields = Partial<Record<C4ElementAttributeName | C4RelationAttributeName, string>>

const isRelation = (record: ElementOrBoundary | C4Rel): record is C4Rel => 'from' in record

/** Parses the integer at the start of a text, such as "-12px" or "0x1f". Returns NaN if there is none. */
export function parseLeadingInteger(text: string): number {
  const digits = /^\s*([+-]?)(?:0x([\da-f]+)|(\d+))/i.exec(text)
  if (!digits) return Number.NaN
  const [, sign, hex, decimal] = digits
  const value = hex === undefined ? Number.parseInt(decimal!, 10) : Number.parseInt(hex, 16)
  return sign === '-' ? -value : value
}

/**
 * Sets the field that the key names. Only some fields are allowed, because a text could otherwise rename a record or
 * move it to another parent.
 */
export function applyNamedAttribute(
  record: ElementOrBoundary | C4Rel,
  { key, value }: C4NamedAttribute,
): void {
  const names: readonly string[] = isRelation(record) ? relationAttributeNames : elementAttributeNames
  if (isRelation(record) && (key === 'offsetX' || key === 'offsetY')) record[key] = parseLeadingInteger(value)
  else if (names.includes(key)) (record as TextFields)[key as keyof TextFields] = value
  else {
    record.extra ??= new Map()
    record.extra.set(key, value)
  }
}

/**
 * Sets a field, unless the statement has no attribute at this position. A named attribute sets the field of its own key
 * instead.
 */
export function setIfPresent(
  record: ElementOrBoundary,
  field: C4ElementAttributeName,
  attribute: C4Attribute | undefined,
): void
export function setIfPresent(
  record: C4Rel,
  field: C4RelationAttributeName,
  attribute: C4Attribute | undefined,
): void
export function setIfPresent(
  record: ElementOrBoundary | C4Rel,
  field: keyof TextFields,
  attribute: C4Attribute | undefined,
): void {
  if (typeof attribute === 'string') (record as TextFields)[field] = attribute
  else if (attribute) applyNamedAttribute(record, attribute)
}

/** Like `setIfPresent`, but a field without any value becomes an empty text instead of staying undefined. */
export function setC4Attribute(
  record: ElementOrBoundary | C4Rel,
  field: 'techn' | 'descr',
  attribute: C4Attribute | undefined,
): void {
  if (attribute === undefined) record[field] ??= ''
  else setIfPresent(record as ElementOrBoundary, field, attribute)
}

/** Every statement replaces the label, even if its own label is missing. */
export function setC4Label(record: ElementOrBoundary | C4Rel, attribute: C4Attribute | undefined): void {
  delete record.labelAttr
  record.label = typeof attribute === 'string' ? attribute : ''
  if (typeof attribute !== 'object') return
  record.labelAttr = attribute
  applyNamedAttribute(record, attribute)
}
