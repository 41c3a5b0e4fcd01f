// What the phone keeps in memory about one computer's Tarnbots and rooms, for as long as it is paired with that
// computer.
import type { Computer } from '../adapter/computer'
import type { EmptyResponse } from '../link/checkedLink'
import type { UploadedRef } from '../live/records'
import { AgentList } from './agentList'
import { LastMessagePreviews } from './lastMessagePreviews'
import { RoomCache } from './roomCache'

export interface TarnbotModuleState {
  readonly agents: AgentList
  readonly lines: LastMessagePreviews
  readonly rooms: RoomCache
  /** The latest pending edit of each Tarnbot. */
  readonly pendingEdits: Map<string, Promise<EmptyResponse>>
  /** Folders in which the computer refused to create a project. */
  readonly refusedFolders: Set<string>
  /** Uploaded files of room messages, by request ID. */
  readonly roomUploads: Map<string, Promise<UploadedRef[]>>
}

const stateByComputer = new WeakMap<Computer, TarnbotModuleState>()

export function stateOf(computer: Computer): TarnbotModuleState {
  const existing = stateByComputer.get(computer)
  if (existing) return existing
  const state: TarnbotModuleState = {
    agents: new AgentList(computer),
    lines: new LastMessagePreviews(computer),
    rooms: new RoomCache(),
    pendingEdits: new Map(),
    refusedFolders: new Set(),
    roomUploads: new Map(),
  }
  stateByComputer.set(computer, state)
  return state
}
