// What the phone holds of one computer's Tarnbots and rooms, for as long as it works with that computer.
import type { Computer } from '../adapter/computer'
import type { Done } from '../link/ask'
import type { UploadedRef } from '../live/records'
import { AgentList } from './agentList'
import { HeldRooms } from './heldRooms'
import { LastLines } from './lastLines'

export interface TarnbotModuleState {
  readonly agents: AgentList
  readonly lines: LastLines
  readonly rooms: HeldRooms
  /** The newest edit of each Tarnbot that is under way. */
  readonly edits: Map<string, Promise<Done>>
  /** Folders that the computer refused to make a project in. */
  readonly refusedRoots: Set<string>
  /** By request id: the files of messages into rooms. */
  readonly roomUploads: Map<string, Promise<UploadedRef[]>>
}

const states = new WeakMap<Computer, TarnbotModuleState>()

export function stateOf(computer: Computer): TarnbotModuleState {
  const held = states.get(computer)
  if (held) return held
  const state: TarnbotModuleState = {
    agents: new AgentList(computer),
    lines: new LastLines(computer),
    rooms: new HeldRooms(),
    edits: new Map(),
    refusedRoots: new Set(),
    roomUploads: new Map(),
  }
  states.set(computer, state)
  return state
}
