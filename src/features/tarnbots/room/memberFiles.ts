// Each member of a room works in a folder of its own: what it names lies there.
import { createContext, useMemo } from 'react'
import type { FileScope } from '@/tarn/conversation/types'

type OpenMemberFile = (memberId: string, path: string, line?: number) => void

/** Lent by the room. */
export const OpenMemberFileContext = createContext<OpenMemberFile>(() => {})

export const useMemberFileScope = (memberId: string): FileScope | null =>
  useMemo(() => (memberId ? { projectId: memberId } : null), [memberId])
