// One column for each participant.
import type { LabelBlock } from '../../../text/label.ts'
import { isArrowMessage } from '../messageTypes.ts'
import type { SequenceModel } from '../model.ts'
import { FIGURE_KINDS, participantKindOf } from '../participantKinds.ts'
import type { SequenceMessage } from '../records.ts'
import { plainLabel } from './labels.ts'
import type { Measures } from './measures.ts'
import type { ParticipantColumn } from './scene.ts'

/**
 * drawFigure has its offsets written out for this height, so a change here needs one there.
 */
export const FIGURE_HEIGHT = 34
export const FIGURE_LABEL_GAP = 4
/** How far the second sheet of a collection stands behind the first. */
export const STACK_OFFSET = 5
/**
 * Room for the two caps of a queue, 6 wide each.
 */
const QUEUE_EXTRA = 12

export function participantSize(
  kind: string,
  { width, height }: LabelBlock,
  minWidth: number,
  minHeight: number,
  labelPadding = 16,
): { w: number; h: number } {
  // Figures ignore the minimum sizes and the padding. A label of 60 by 16 gives 68 by 54, and
  // without a label the gap goes as well.
  if (FIGURE_KINDS.has(kind))
    return { w: Math.max(40, width + 8), h: FIGURE_HEIGHT + (height > 0 ? FIGURE_LABEL_GAP + height : 0) }
  const stack = kind === 'collections' ? STACK_OFFSET : 0
  const extra = kind === 'queue' ? QUEUE_EXTRA : stack
  // The extras come on top of the minimum, so even the smallest queue or collection has room for
  // its caps or second sheet.
  return {
    w: Math.max(minWidth, width + 2 * labelPadding) + extra,
    h: Math.max(minHeight, height + 20) + stack,
  }
}

export function measureColumns(model: SequenceModel, measures: Measures): ParticipantColumn[] {
  const { messages, createdActors, destroyedActors } = model
  const { fontSize, minWidth, minHeight, labelPadding, hideUnusedParticipants } = measures
  // Counts both ends of whatever is among the messages, not just of arrows.
  const used = hideUnusedParticipants ? new Set(messages.flatMap(({ from, to }) => [from, to])) : undefined
  const nextArrow = arrowsAhead(messages)
  /** The first arrow after a create or destroy statement, when it has to do with the participant. */
  const arrowOf = (at: number | undefined, concerns: (message: SequenceMessage) => boolean) => {
    const arrow = at === undefined ? -1 : nextArrow[at]!
    // Looks no further than the next arrow: if that one concerns others, the participant counts as
    // neither created nor destroyed by a message.
    return arrow >= 0 && concerns(messages[arrow]!) ? arrow : -1
  }
  const columns: ParticipantColumn[] = []
  for (const [id, actor] of model.actors) {
    if (used && !used.has(id)) continue
    const kind = participantKindOf(actor.type)
    const label = plainLabel(measures, actor.description, fontSize, actor.wrap)
    // Position and lifeline are still blank here. `lifeEnd` starts at -1 because 0 would be read
    // as an end.
    columns.push({
      id,
      actor,
      kind,
      label,
      ...participantSize(kind, label, minWidth, minHeight, labelPadding),
      x: 0,
      createAt: arrowOf(createdActors.get(id), ({ to }) => to === id),
      destroyAt: arrowOf(destroyedActors.get(id), ({ from, to }) => from === id || to === id),
      top: 0,
      lifeStart: 0,
      lifeEnd: -1,
      activations: [],
    })
  }
  return columns
}

/** For each place among the messages, and the one after the last, the first arrow from there on, or -1. */
function arrowsAhead(messages: readonly SequenceMessage[]): number[] {
  // The extra place serves a statement after the last message, whose index equals the length.
  const ahead = new Array<number>(messages.length + 1).fill(-1)
  // Goes backwards so that a place can take over the answer of the one after it: arrow, note,
  // arrow, note gives 0, 2, 2, -1, -1.
  for (let at = messages.length - 1; at >= 0; at--)
    ahead[at] = isArrowMessage(messages[at]!.type) ? at : ahead[at + 1]!
  return ahead
}
