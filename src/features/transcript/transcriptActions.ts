// What the rows of a transcript can do to their chat. Each action rejects when the computer refuses it.
import { createContext, use } from 'react'
import type { AppRef, ConnectAppResult } from '@/tarn/apps/records'

export type { ConnectAppResult as ConnectReply }

export interface TranscriptActions {
  stopTask(taskId: string): Promise<void>
  /** "resend" sends the last message again, "continue" asks the agent to go on. */
  retry(turnId: string | null | undefined, how: 'continue' | 'resend'): Promise<void>
  editAndResend(messageId: string, text: string): Promise<void>
  /** Whether the last message reached the agent. */
  delivery(): Promise<'ok' | 'uncertain' | 'failed'>
  stop(): Promise<void>
  /** Opens a copy of the chat up to and with the given message. Absent with a Tarnbot: no list would have the copy. */
  fork?: (throughMessageId?: string) => Promise<void>
  connectPlugin(ref: AppRef): Promise<ConnectAppResult>
  sendFollowUp(text: string): Promise<void>
  dismissPluginSuggestion(pluginId: string, dismissed: boolean): Promise<void>
}

export const TranscriptActionsContext = createContext<TranscriptActions | null>(null)

/** Null for a transcript outside a chat. */
export const useTranscriptActions = () => use(TranscriptActionsContext)
