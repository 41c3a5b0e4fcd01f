// Stops everything at once: the agents' use of the computer, and the work of every chat.
import { isUnsupported } from './sendText'

export interface StopRequests {
  /** Takes the computer's screen, mouse and keyboard away from the agent of that thread. */
  switchOffControl(threadId: string): Promise<unknown>
  cancel(conversationId: string): Promise<unknown>
}

export interface EmergencyStopResult {
  /** Every stop was confirmed. Otherwise something may still be going on. */
  readonly ok: boolean
  /** The computer confirmed that agents no longer control it, or has no such control. */
  readonly isControlOff: boolean
  /** The chats whose work may still be going on. */
  readonly unconfirmed: readonly string[]
}

/** Stands for the computer where no chat is concerned. */
const WHOLE_COMPUTER = 'desktop'

/** All of it leaves at once: none of the stops waits for another. */
export async function dispatchDesktopEmergencyStop(
  requests: StopRequests,
  conversationIds: readonly (string | undefined)[],
): Promise<EmergencyStopResult> {
  const ids = [...new Set(conversationIds)].filter((id): id is string => !!id?.trim())
  const controlOff = requests.switchOffControl(ids[0] ?? WHOLE_COMPUTER).then(() => true, isUnsupported)
  const cancelled = ids.map(id =>
    requests.cancel(id).then(
      () => true,
      () => false,
    ),
  )
  const isControlOff = await controlOff
  const outcomes = await Promise.all(cancelled)
  const unconfirmed = ids.filter((_, index) => !outcomes[index])
  return { ok: isControlOff && unconfirmed.length === 0, isControlOff, unconfirmed }
}
