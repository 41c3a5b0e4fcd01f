// What the phone keeps in memory about one computer's Tarnbots and rooms, for as long as it is paired with that
// computer.
import type { ComputerClient } from '../adapter/computerClient'
import type { EmptyResponse } from '../link/validatedRequests'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import { AgentSummaryCache } from './agentSummaryCache'
import { LastMessagePreviews } from './lastMessagePreviews'
import { RoomCache } from './roomCache'

export interface TarnbotModuleState {
  readonly agents: AgentSummaryCache
  readonly previews: LastMessagePreviews
  readonly rooms: RoomCache
  /** The latest pending edit of each Tarnbot. */
  readonly pendingEdits: Map<string, Promise<EmptyResponse>>
  /** Folders in which the computer refused to create a project. */
  readonly refusedFolders: Set<string>
  /** Uploaded files of room messages, by request ID. */
  readonly roomUploads: Map<string, Promise<UploadedRef[]>>
}

const stateByComputer = new WeakMap<ComputerClient, TarnbotModuleState>()

export function stateOf(computer: ComputerClient): TarnbotModuleState {
  const existing = stateByComputer.get(computer)
  if (existing) return existing
  const state: TarnbotModuleState = {
    agents: new AgentSummaryCache(computer),
    previews: new LastMessagePreviews(computer),
    rooms: new RoomCache(),
    pendingEdits: new Map(),
    refusedFolders: new Set(),
    roomUploads: new Map(),
  }
  stateByComputer.set(computer, state)
  return state
}
