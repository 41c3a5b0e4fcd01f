// Merges several declarations of the same actor or use case into one element while the model is built.

import type { TextSpan } from './usecaseErrorPositions.ts'
import type { UseCase, UsecaseActor } from './usecaseModel.ts'
import { conflictError, usecaseSemanticError } from './usecaseSemanticErrors.ts'
import type { MetadataProperty, UsecaseElementDecl } from './usecaseSyntaxTree.ts'

/**
 * An element while its declarations are being combined. It is modified in place, and `toActor` or
 * `toUseCase` converts it at the end. Metadata isn't kept as a list, but becomes the optional
 * fields below.
 */
export interface MergedActorOrUseCase extends Omit<UsecaseElementDecl, 'metadata'> {
  /**
   * Where the stereotype was declared. This can be a later declaration than the one in `span`, and
   * conflict errors point to it.
   */
  stereotypeSpan?: TextSpan
  business?: boolean
  icon?: string
  actorType?: 'normal' | 'hollow' | 'awesome'
}

/**
 * Leaves out the metadata, which this function doesn't apply; `applyMetadata` sets those fields.
 * The list of classes is copied, so the element doesn't share it with the syntax tree.
 */
export function createElementFromDeclaration({
  metadata: _,
  ...declared
}: UsecaseElementDecl): MergedActorOrUseCase {
  const { stereotype, span, classes } = declared
  return { ...declared, classes: [...classes], ...(stereotype && { stereotypeSpan: span }) }
}

/**
 * Returns a list with all classes of both lists, or the original list if there is nothing to add. Elements share lists
 * of classes, so the lists must never be modified.
 */
export function mergeClassNames(classes: string[], added: readonly string[]): string[]
export function mergeClassNames(classes: readonly string[], added: readonly string[]): readonly string[]
export function mergeClassNames(classes: readonly string[], added: readonly string[]): readonly string[] {
  const all = new Set(classes)
  for (const item of added) all.add(item)
  // Adding "b" to ["a", "b"] leaves the size at 2, so the same list is returned. Adding "c" gives
  // 3, and a new list with "c" at the end.
  return all.size === classes.length ? classes : [...all]
}

/** Adds the properties of a later declaration to an element. Throws an error if they contradict earlier ones. */
export function mergeElementDeclaration(
  sourceText: string,
  element: MergedActorOrUseCase,
  laterDeclaration: UsecaseElementDecl,
): void {
  const { id, kind, label, shape, parent, stereotype, span } = laterDeclaration
  const fail = (message: string, newSpan: TextSpan = span, previousSpan: TextSpan = element.span) => {
    // Unless a check passes other spans, the error refers to the later declaration and the
    // element's own.
    throw conflictError(sourceText, message, newSpan, previousSpan)
  }
  // Unlike the other properties, the label is compared unconditionally, and a different label type
  // is a conflict even if the text is equal.
  if (label.text !== element.label.text || label.type !== element.label.type)
    fail(`ID '${id}' has conflicting labels`)
  if (kind === 'usecase' && shape && element.shape && shape !== element.shape)
    fail(`Use case '${id}' has conflicting shapes`)
  // Parents are compared by ID, because two declarations have separate parent objects. The error
  // points to the parents instead of the elements.
  if (parent && element.parent && parent.id !== element.parent.id)
    fail(`Element '${id}' belongs to more than one system boundary`, parent.span, element.parent.span)
  if (stereotype && element.stereotype && stereotype !== element.stereotype)
    fail(`Element '${id}' has conflicting stereotypes`, span, element.stereotypeSpan)
  // All checks come before the first change, so a conflict leaves the element as it was. From here
  // on, later declarations only fill gaps and never replace a value.
  if (shape) element.shape ??= shape
  if (parent) element.parent ??= parent
  // Both are set together, so that the span belongs to the stereotype that was kept.
  if (stereotype && !element.stereotype) Object.assign(element, { stereotype, stereotypeSpan: span })
  element.classes = mergeClassNames(element.classes, laterDeclaration.classes)
}

/**
 * Typed as a set of unknown values so that a metadata value can be looked up before its type is
 * known.
 */
const ACTOR_TYPES: ReadonlySet<unknown> = new Set(['normal', 'hollow', 'awesome'])

/**
 * Sets the properties of an element from its metadata. Throws an error if a value contradicts an earlier one, unless
 * the metadata is in a separate statement (`canReplace`).
 */
export function applyMetadata(
  text: string,
  entry: MergedActorOrUseCase,
  properties: readonly MetadataProperty[] = [],
  canReplace = false,
): void {
  const { id, kind } = entry
  for (const { key, value, keySpan } of properties) {
    const isActor = kind === 'actor'
    // Stays undefined if the key doesn't exist for this kind of element or its value has the wrong
    // type. Both cases lead to the same error, such as for `icon` on a use case or a text as
    // `business`.
    let field: 'business' | 'icon' | 'actorType' | undefined
    if (key === 'business' && typeof value === 'boolean') field = 'business'
    else if (isActor && key === 'icon' && typeof value === 'string') field = 'icon'
    else if (isActor && key === 'type' && ACTOR_TYPES.has(value)) field = 'actorType'
    if (!field)
      throw usecaseSemanticError(text, `Metadata property '${key}' is invalid for ${kind} '${id}'`, keySpan)
    // Compares with undefined because false is a value too: `business: false` followed by
    // `business: true` is a conflict. Each property is stored before the next is read, so
    // contradictions within one list are also found.
    if (!canReplace && entry[field] !== undefined && entry[field] !== value) {
      const subject = isActor
        ? `Actor '${id}' has conflicting ${key}`
        : `Use case '${id}' has conflicting business`
      throw conflictError(text, `${subject} metadata`, keySpan, entry.span)
    }
    Object.assign(entry, { [field]: value })
  }
}

/**
 * Checks combinations of properties, which `applyMetadata` can't judge because it looks at one
 * property at a time. It needs the merged element, since the properties can come from different
 * declarations.
 */
export function assertValidActorOrUseCase(sourceText: string, element: MergedActorOrUseCase): void {
  // Without a type, an actor counts as normal, so an icon alone is valid.
  const { id, kind, span, business, icon, actorType = 'normal', shape } = element
  const fail = (message: string) => {
    throw usecaseSemanticError(sourceText, message, span)
  }
  if (kind === 'usecase' && shape === 'rect' && business)
    fail(`Rectangular use case '${id}' cannot be a business use case`)
  if (kind !== 'actor') return
  if (icon !== undefined && actorType !== 'normal')
    fail(`Actor '${id}' cannot combine icon with type '${actorType}'`)
  if (business && (icon !== undefined || actorType === 'awesome'))
    fail(`Business actor '${id}' must use normal or hollow geometry`)
}

/**
 * Copies the classes, because merged elements can share their lists. `stereotype` and `parentId`
 * are left out completely if they aren't set, instead of being undefined.
 */
const toCommonFields = ({
  id,
  label,
  business = false,
  classes,
  stereotype,
  parent,
}: MergedActorOrUseCase) => ({
  id,
  label: label.text,
  labelType: label.type,
  business,
  classes: [...classes],
  styles: [],
  ...(stereotype && { stereotype }),
  ...(parent?.id && { parentId: parent.id }),
})

/**
 * An icon takes the place of the actor type. No type is lost for an element that passed
 * `assertValidActorOrUseCase`, which rejects an icon with any type but normal.
 */
export function toActor(element: MergedActorOrUseCase): UsecaseActor {
  const { icon, actorType = 'normal' } = element
  const typeFields = icon === undefined ? { type: actorType } : { type: 'icon' as const, icon }
  return { ...toCommonFields(element), ...typeFields }
}

/**
 * The default shape is only filled in here. While merging, a missing shape has to stay undefined
 * so that a later declaration can still set it.
 */
export const toUseCase = (element: MergedActorOrUseCase): UseCase => ({
  ...toCommonFields(element),
  shape: element.shape ?? 'ellipse',
})
