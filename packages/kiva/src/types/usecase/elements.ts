// Actors and use cases while a model is built: several declarations may speak of one.
import { conflictError, semanticError } from './checks.ts'
import type { UseCase, UsecaseActor } from './model.ts'
import type { Span } from './positions.ts'
import type { MetadataProperty, UsecaseElementDecl } from './records.ts'

/**
 * The metadata is left out because applyMetadata stores its values one by one in business, icon
 * and actorType. The stereotype has a span of its own, since a later declaration may bring it.
 */
export interface ElementEntry extends Omit<UsecaseElementDecl, 'metadata'> {
  stereotypeSpan?: Span
  business?: boolean
  icon?: string
  actorType?: 'normal' | 'hollow' | 'awesome'
}

export function newEntry({ metadata: _, ...declared }: UsecaseElementDecl): ElementEntry {
  const { stereotype, span, classes } = declared
  // The copy keeps the entry's list of classes apart from that of the declaration.
  return { ...declared, classes: [...classes], ...(stereotype && { stereotypeSpan: span }) }
}

/** Nobody changes lists of classes, since elements share them. */
export function unionOf(list: string[], more: readonly string[]): string[]
export function unionOf(list: readonly string[], more: readonly string[]): readonly string[]
export function unionOf(list: readonly string[], more: readonly string[]): readonly string[] {
  const all = new Set(list)
  for (const item of more) all.add(item)
  // The same list comes back if nothing is new: a, b with b stays as it is, whereas a, b with c
  // gives a new list a, b, c.
  return all.size === list.length ? list : [...all]
}

/** What a later declaration adds. */
export function mergeDeclaration(text: string, entry: ElementEntry, declared: UsecaseElementDecl): void {
  const { id, kind, label, shape, parent, stereotype, span } = declared
  // All conflicts are checked before the first assignment, so a refused declaration leaves the
  // entry as it was.
  const refuse = (message: string, own: Span = span, previous: Span = entry.span) => {
    throw conflictError(text, message, own, previous)
  }
  // The label must match in each declaration; shape, parent and stereotype conflict only if both
  // sides have one.
  if (label.text !== entry.label.text || label.type !== entry.label.type)
    refuse(`ID '${id}' has conflicting labels`)
  if (kind === 'usecase' && shape && entry.shape && shape !== entry.shape)
    refuse(`Use case '${id}' has conflicting shapes`)
  if (parent && entry.parent && parent.id !== entry.parent.id)
    refuse(`Element '${id}' belongs to more than one system boundary`, parent.span, entry.parent.span)
  // Names the place that gave the stereotype, which may be a second declaration rather than the
  // first.
  if (stereotype && entry.stereotype && stereotype !== entry.stereotype)
    refuse(`Element '${id}' has conflicting stereotypes`, span, entry.stereotypeSpan)
  if (shape) entry.shape ??= shape
  if (parent) entry.parent ??= parent
  if (stereotype && !entry.stereotype) Object.assign(entry, { stereotype, stereotypeSpan: span })
  entry.classes = unionOf(entry.classes, declared.classes)
}

const ACTOR_TYPES: ReadonlySet<unknown> = new Set(['normal', 'hollow', 'awesome'])

/** Declarations may not contradict each other; a statement of its own replaces what they say. */
export function applyMetadata(
  text: string,
  entry: ElementEntry,
  properties: readonly MetadataProperty[] = [],
  mayReplace = false,
): void {
  const { id, kind } = entry
  for (const { key, value, keySpan } of properties) {
    const isActor = kind === 'actor'
    // Stays undefined for an unknown key, a value of the wrong type or a key that the kind can't
    // have, such as icon on a use case.
    let field: 'business' | 'icon' | 'actorType' | undefined
    if (key === 'business' && typeof value === 'boolean') field = 'business'
    else if (isActor && key === 'icon' && typeof value === 'string') field = 'icon'
    else if (isActor && key === 'type' && ACTOR_TYPES.has(value)) field = 'actorType'
    if (!field)
      throw semanticError(text, `Metadata property '${key}' is invalid for ${kind} '${id}'`, keySpan)
    // Repeating the same value is fine. Values are stored as the loop goes on, so two different
    // icons in one list conflict too.
    if (!mayReplace && entry[field] !== undefined && entry[field] !== value) {
      const what = isActor
        ? `Actor '${id}' has conflicting ${key}`
        : `Use case '${id}' has conflicting business`
      throw conflictError(text, `${what} metadata`, keySpan, entry.span)
    }
    Object.assign(entry, { [field]: value })
  }
}

/**
 * Judges the entry as a whole, since an icon and a type may come from different declarations. It
 * has to run after these are applied.
 */
export function checkElement(text: string, entry: ElementEntry): void {
  const { id, kind, span, business, icon, actorType = 'normal', shape } = entry
  const refuse = (message: string) => {
    throw semanticError(text, message, span)
  }
  if (kind === 'usecase' && shape === 'rect' && business)
    refuse(`Rectangular use case '${id}' cannot be a business use case`)
  if (kind !== 'actor') return
  if (icon !== undefined && actorType !== 'normal')
    refuse(`Actor '${id}' cannot combine icon with type '${actorType}'`)
  if (business && (icon !== undefined || actorType === 'awesome'))
    refuse(`Business actor '${id}' must use normal or hollow geometry`)
}

const common = ({ id, label, business = false, classes, stereotype, parent }: ElementEntry) => ({
  id,
  label: label.text,
  labelType: label.type,
  business,
  classes: [...classes],
  styles: [],
  ...(stereotype && { stereotype }),
  ...(parent?.id && { parentId: parent.id }),
})

export function actorOf(entry: ElementEntry): UsecaseActor {
  const { icon, actorType = 'normal' } = entry
  // An icon takes the place of the type. Nothing is lost by that once checkElement has refused an
  // icon with a type other than normal.
  const look = icon === undefined ? { type: actorType } : { type: 'icon' as const, icon }
  return { ...common(entry), ...look }
}

/**
 * The default shape is set here and not in the entry, where it would conflict with a rect from a
 * later declaration.
 */
export const usecaseOf = (entry: ElementEntry): UseCase => ({
  ...common(entry),
  shape: entry.shape ?? 'ellipse',
})
