// What a use case diagram may not say, and how its errors name both places.
import type { KivaError } from '../../contract/error.ts'
import { type Span, usecaseErrorAt, usecaseSpanText } from './positions.ts'
import type { MetadataProperty, UsecaseLabel } from './records.ts'

export type DeclaredKind = 'actor' | 'usecase' | 'boundary' | 'json' | 'edge'

export interface Declaration {
  kind: DeclaredKind
  span: Span
  /** Its id was made from its label. */
  generated?: boolean
  label?: UsecaseLabel
}

/**
 * Stays empty unless the id was generated: a reader may not find such an id in the text, so the
 * error shows the label that it came from.
 */
export const labelSuffix = ({ generated, label }: Pick<Declaration, 'generated' | 'label'>) =>
  generated && label ? ` (label "${label.text}")` : ''

export function semanticError(text: string, message: string, span: Span): KivaError {
  return usecaseErrorAt(text, span[0], `${message} at ${usecaseSpanText(text, span)}`, 'semantic')
}

/**
 * The error's position is that of the later declaration; the earlier one is only named in the
 * message. Each suffix stands right behind its own place: "M at P1 (label "a"); previous
 * declaration at P2".
 */
export function conflictError(
  text: string,
  message: string,
  span: Span,
  previous: Span,
  suffix = '',
  previousSuffix = '',
): KivaError {
  const places = `${usecaseSpanText(text, span)}${suffix}; previous declaration at ${usecaseSpanText(text, previous)}`
  return usecaseErrorAt(text, span[0], `${message} at ${places}${previousSuffix}`, 'semantic')
}

const ALL_TARGETS = ['actor', 'usecase', 'boundary', 'edge'] as const
type Target = (typeof ALL_TARGETS)[number]
/**
 * Values that aren't listed, booleans among them, give undefined and so an empty list of targets.
 */
const TYPE_TARGETS = new Map<string | boolean, Target>([
  ['rect', 'boundary'],
  ['package', 'boundary'],
  ['normal', 'actor'],
  ['hollow', 'actor'],
  ['awesome', 'actor'],
])

/** What these properties can only be meant for, if that can be told. */
export function metadataTargets(properties: readonly MetadataProperty[]): Target | undefined {
  // The keys icon, animate, animation and type set this list anew, whereas business only narrows
  // it. With business alone, actor and usecase both remain, so nothing can be told and the result
  // is undefined.
  let targets: readonly Target[] = ALL_TARGETS
  for (const { key, value } of properties) {
    const typed = TYPE_TARGETS.get(value)
    if (key === 'icon') targets = ['actor']
    else if (key === 'animate' || key === 'animation') targets = ['edge']
    else if (key === 'type') targets = typed ? [typed] : []
    else if (key === 'business')
      targets = targets.filter(target => target !== 'boundary' && target !== 'edge')
    else return undefined
  }
  return targets.length === 1 ? targets[0] : undefined
}
