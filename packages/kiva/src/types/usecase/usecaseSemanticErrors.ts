// Errors for invalid use case diagrams. If two declarations contradict each other, the message contains both positions.
import type { KivaError } from '../../contract/diagramError.ts'
import { type TextSpan, usecaseErrorAt, usecaseSpanText } from './usecaseErrorPositions.ts'
import type { MetadataProperty, UsecaseLabel } from './usecaseSyntaxTree.ts'

export type UsecaseElementKind = 'actor' | 'usecase' | 'boundary' | 'json' | 'edge'

export interface UsecaseDeclaration {
  kind: UsecaseElementKind
  span: TextSpan
  /** Whether the id was derived from the label. */
  generated?: boolean
  label?: UsecaseLabel
}

export const formatLabelForError = ({ generated, label }: Pick<UsecaseDeclaration, 'generated' | 'label'>) =>
  generated && label ? ` (label "${label.text}")` : ''

export function usecaseSemanticError(text: string, message: string, span: TextSpan): KivaError {
  return usecaseErrorAt(text, span[0], `${message} at ${usecaseSpanText(text, span)}`, 'semantic')
}

export function conflictError(
  text: string,
  message: string,
  span: TextSpan,
  previousSpan: TextSpan,
  suffix = '',
  previousSuffix = '',
): KivaError {
  const positions = `${usecaseSpanText(text, span)}${suffix}; previous declaration at ${usecaseSpanText(text, previousSpan)}`
  return usecaseErrorAt(text, span[0], `${message} at ${positions}${previousSuffix}`, 'semantic')
}

const METADATA_ELEMENT_KINDS = ['actor', 'usecase', 'boundary', 'edge'] as const
type MetadataElementKind = (typeof METADATA_ELEMENT_KINDS)[number]
const ELEMENT_KIND_BY_TYPE = new Map<string | boolean, MetadataElementKind>([
  ['rect', 'boundary'],
  ['package', 'boundary'],
  ['normal', 'actor'],
  ['hollow', 'actor'],
  ['awesome', 'actor'],
])

/**
 * Guesses which kind of element the properties are meant for, as a hint in an error message. Returns undefined if there
 * are several possible kinds, or none.
 */
export function metadataTargets(
  propertiesToMatch: readonly MetadataProperty[],
): MetadataElementKind | undefined {
  let kinds: readonly MetadataElementKind[] = METADATA_ELEMENT_KINDS
  for (const { key, value } of propertiesToMatch) {
    const kindOfType = ELEMENT_KIND_BY_TYPE.get(value)
    if (key === 'icon') kinds = ['actor']
    else if (key === 'animate' || key === 'animation') kinds = ['edge']
    else if (key === 'type') kinds = kindOfType ? [kindOfType] : []
    else if (key === 'business') kinds = kinds.filter(kind => kind !== 'boundary' && kind !== 'edge')
    else return undefined
  }
  return kinds.length === 1 ? kinds[0] : undefined
}
