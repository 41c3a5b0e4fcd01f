// What the phone holds of one computer's Tarnbots and rooms, for as long as it works with that computer.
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
  /** The newest edit of each Tarnbot that is under way. */
  readonly pendingEdits: Map<string, Promise<EmptyResponse>>
  /** Folders that the computer refused to make a project in. */
  readonly refusedFolders: Set<string>
  /** By request id: the files of messages into rooms. */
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
