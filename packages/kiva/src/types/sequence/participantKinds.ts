// The ways in which a participant can be drawn.

/** These participants are drawn as a small figure with the label below it. */
export const FIGURE_KINDS: ReadonlySet<string> = new Set([
  'actor',
  'boundary',
  'control',
  'entity',
  'database',
])

export const PARTICIPANT_KINDS: ReadonlySet<string> = new Set([
  'participant',
  ...FIGURE_KINDS,
  'collections',
  'queue',
])

export function participantKindOf(declaredKind: string): string {
  return PARTICIPANT_KINDS.has(declaredKind) ? declaredKind : 'participant'
}
