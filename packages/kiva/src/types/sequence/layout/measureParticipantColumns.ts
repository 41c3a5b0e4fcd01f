// Measures the participants. Each one is a column of the diagram.
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import { FIGURE_KINDS, participantKindOf } from '../participantKinds.ts'
import { isArrowMessage } from '../sequenceMessageTypes.ts'
import type { SequenceModel } from '../sequenceModel.ts'
import type { SequenceMessage } from '../sequenceModelTypes.ts'
import { layoutText } from './layoutTexts.ts'
import type { ParticipantColumn } from './sequenceDiagramLayout.ts'
import type { SequenceDiagramSettings } from './sequenceDiagramSettings.ts'

export const PARTICIPANT_FIGURE_HEIGHT = 34
export const FIGURE_TO_LABEL_GAP = 4
/** Offset between the two rectangles of a "collections" participant. */
export const STACKED_RECT_OFFSET = 5
const QUEUE_EXTRA_WIDTH = 12

export function participantSize(
  kind: string,
  { width, height }: LabelBlock,
  minWidth: number,
  minHeight: number,
  labelPadding = 16,
): { w: number; h: number } {
  if (FIGURE_KINDS.has(kind))
    return {
      w: Math.max(40, width + 8),
      h: PARTICIPANT_FIGURE_HEIGHT + (height > 0 ? FIGURE_TO_LABEL_GAP + height : 0),
    }
  const stackOffset = kind === 'collections' ? STACKED_RECT_OFFSET : 0
  const extra = kind === 'queue' ? QUEUE_EXTRA_WIDTH : stackOffset
  return {
    w: Math.max(minWidth, width + 2 * labelPadding) + extra,
    h: Math.max(minHeight, height + 20) + stackOffset,
  }
}

export function measureParticipantColumns(
  model: SequenceModel,
  settings: SequenceDiagramSettings,
): ParticipantColumn[] {
  const { messages, createdActors, destroyedActors } = model
  const { fontSize, minWidth, minHeight, labelPadding, hideUnusedParticipants } = settings
  const usedIds = hideUnusedParticipants ? new Set(messages.flatMap(({ from, to }) => [from, to])) : undefined
  const nextArrows = findNextArrows(messages)
  /**
   * Returns the index of the first arrow after a create or destroy statement, or -1 if that arrow doesn't involve the
   * participant.
   */
  const findArrowAfter = (
    at: number | undefined,
    involvesParticipant: (message: SequenceMessage) => boolean,
  ) => {
    const arrow = at === undefined ? -1 : nextArrows[at]!
    return arrow >= 0 && involvesParticipant(messages[arrow]!) ? arrow : -1
  }
  const columns: ParticipantColumn[] = []
  for (const [id, actor] of model.actors) {
    if (usedIds && !usedIds.has(id)) continue
    const kind = participantKindOf(actor.type)
    const label = layoutText(settings, actor.description, fontSize, actor.wrap)
    columns.push({
      id,
      actor,
      kind,
      label,
      ...participantSize(kind, label, minWidth, minHeight, labelPadding),
      x: 0,
      createAt: findArrowAfter(createdActors.get(id), ({ to }) => to === id),
      destroyAt: findArrowAfter(destroyedActors.get(id), ({ from, to }) => from === id || to === id),
      top: 0,
      lifeStart: 0,
      lifeEnd: -1,
      activations: [],
    })
  }
  return columns
}

/**
 * Returns the index of the first arrow at or after each message, or -1 if there is none. The list has an additional
 * entry for the position after the last message.
 */
function findNextArrows(messages: readonly SequenceMessage[]): number[] {
  const nextArrows = new Array<number>(messages.length + 1).fill(-1)
  for (let index = messages.length - 1; index >= 0; index--)
    nextArrows[index] = isArrowMessage(messages[index]!.type) ? index : nextArrows[index + 1]!
  return nextArrows
}
