import type { Turn, TurnItem } from './conversationTypes'

/** Whether the agent is still working on the turn. This includes the time in which it waits for the user. */
export const isTurnRunning = ({ items }: Pick<Turn, 'items'>): boolean => items.some(isLive)

function isLive(item: TurnItem): boolean {
  return (item.type === 'header' && item.live) || (item.type === 'text' && !!item.streaming)
}
