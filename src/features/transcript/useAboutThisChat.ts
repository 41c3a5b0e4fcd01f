import { use } from 'react'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { TranscriptConversationId } from './contexts'

/** For what is told of a press in a transcript, perhaps when its reader has gone on. */
export const useAboutThisChat = () => useAboutChat(use(TranscriptConversationId))
