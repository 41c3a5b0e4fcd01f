import { use } from 'react'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import { TranscriptConversationId } from './transcriptContexts'

/**
 * For dialogs about an action in a transcript. Call the returned function when the action starts. It returns a function
 * that adds the chat's name to the dialog's title if the user has left the chat by then.
 */
export const useTrackCurrentChatTitle = () => useTrackChatTitle(use(TranscriptConversationId))
