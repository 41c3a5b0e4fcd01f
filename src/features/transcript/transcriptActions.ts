// Actions that the rows of a transcript can perform on their chat. Each one rejects if the computer refuses it.
import { createContext, use } from 'react'
import type { AppRef, ConnectAppResult } from '@/tarn/apps/appsListingTypes'

export type { ConnectAppResult }

export interface TranscriptActions {
  /** Stops a background task of the agent. */
  stopTask(taskId: string): Promise<void>
  /** "resend" sends the last message again, "continue" asks the agent to continue. */
  retry(turnId: string | null | undefined, how: 'continue' | 'resend'): Promise<void>
  /**
   * `text` replaces `seenText`, the text that the user saw. Without `seenText`, the message is sent again unchanged.
   */
  editAndResend(messageId: string, text: string, seenText?: string): Promise<void>
  /** Sends a copy of the message at the end of the chat. */
  resendAsNewMessage(messageId: string): Promise<void>
  /** Checks whether the last message reached the agent. */
  delivery(): Promise<'ok' | 'uncertain' | 'failed'>
  stop(): Promise<void>
  /**
   * Opens a copy of the chat that ends with the given message. Absent in Tarnbot chats, because no list would show the
   * copy.
   */
  fork?: (throughMessageId?: string) => Promise<void>
  connectPlugin(ref: AppRef): Promise<ConnectAppResult>
  sendFollowUp(text: string): Promise<void>
  dismissPluginSuggestion(pluginId: string, dismissed: boolean): Promise<void>
}

export const TranscriptActionsContext = createContext<TranscriptActions | null>(null)

/** Null if the transcript isn't part of a chat. */
export const useTranscriptActions = () => use(TranscriptActionsContext)
