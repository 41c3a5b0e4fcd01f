import { use } from 'react'
import { useTrackChatTitle } from '@/features/sessions/trackChatTitle'
import { TranscriptConversationId } from './contexts'

/** For what is told of a press in a transcript, perhaps when its reader has gone on. */
export const useTrackCurrentChatTitle = () => useTrackChatTitle(use(TranscriptConversationId))
