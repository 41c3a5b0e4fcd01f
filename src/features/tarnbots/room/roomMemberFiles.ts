// Each member of a room works in its own folder, so file names in its messages refer to that folder.
import { createContext, useMemo } from 'react'
import type { FileScope } from '@/tarn/conversation/conversationTypes'

type OpenRoomMemberFile = (memberId: string, path: string, line?: number) => void

/** Provided by `RoomTranscript`. */
export const OpenRoomMemberFileContext = createContext<OpenRoomMemberFile>(() => {})

/** The id of a Tarnbot is also the id of its project, whose folder is the Tarnbot's own. */
export const useRoomMemberFileScope = (memberId: string): FileScope | null =>
  useMemo(() => (memberId ? { projectId: memberId } : null), [memberId])
