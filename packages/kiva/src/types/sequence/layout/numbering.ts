// Numbers the messages of a sequence diagram.
import { isArrowMessage } from '../sequenceMessageTypes.ts'
import type { SequenceMessage } from '../sequenceModelTypes.ts'
import type { SequenceNumberBadge } from './sequenceDiagramLayout.ts'
import { NUMBER_BADGE_SIZE, type SequenceDiagramSettings } from './sequenceDiagramSettings.ts'

/**
 * Returns the number of each message, or undefined if it isn't shown. `showAll` shows all numbers, even if the diagram
 * has no "autonumber" statement. A start or step of 0 in such a statement is ignored.
 */
export function numberMessages(
  messages: readonly SequenceMessage[],
  showAll: boolean,
): (number | undefined)[] {
  let [next, step, visible] = [1, 1, false]
  return messages.map(({ type, message }) => {
    if (typeof message !== 'string') {
      next = message.start || next
      step = message.step || step
      visible = message.visible
    }
    if (!isArrowMessage(type)) return undefined
    const number = next
    next = Math.round((next + step) * 100) / 100
    return visible || showAll ? number : undefined
  })
}

export function measureBadges(
  messages: readonly SequenceMessage[],
  { measurer, smallSize, showSequenceNumbers }: SequenceDiagramSettings,
): (SequenceNumberBadge | undefined)[] {
  return numberMessages(messages, showSequenceNumbers).map(number => {
    if (number === undefined) return undefined
    const text = String(number)
    return { text, w: Math.max(NUMBER_BADGE_SIZE, measurer.width(text, smallSize, 0) + 8) }
  })
}
