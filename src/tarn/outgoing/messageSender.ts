// Delivers messages and files to the paired computer. The workspace provides a message sender while it is open.
import type { Stop } from '../clock'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import type { NewChatProjectAndSettings, NewChatSettings } from '../models/newChatSettings'
import type { OutgoingMessage } from './outgoingMessage'
import type { AttachmentUploader } from './uploads'

export interface OutgoingMessageSender {
  isOnline(): boolean
  /** Notifies when the computer goes online or offline, and when a conversation changes. */
  onChange(listener: () => void): Stop
  uploaderFor(conversationId: string): AttachmentUploader
  cancelUpload(ref: UploadedRef): Promise<unknown>
  /**
   * Shows the message immediately, and sends it when `beforeSend` resolves. If `beforeSend` rejects, the message isn't
   * sent. Resolves once the computer has the message.
   */
  send(message: OutgoingMessage, beforeSend: () => Promise<void>): Promise<unknown>
  /** Whether the phone already shows the message in its conversation. */
  hasArrived(message: OutgoingMessage): boolean
  /**
   * Asks whether the computer has received a message that the user took back. If it hasn't, also deletes a chat that
   * was created only for this message.
   */
  isOnComputer(message: OutgoingMessage): Promise<boolean>
  /**
   * The chats that the computer lists. Null until the list has arrived. The array is replaced whenever the list
   * changes.
   */
  chats(): readonly { readonly id: string }[] | null
  hasConversation(conversationId: string): Promise<boolean>
  /**
   * Project, access and plan mode of a chat when it was last listed, even if it has been deleted since. Includes
   * restrictions that were chosen on this phone, and that the computer hasn't reported so far.
   */
  lastListedSettings(chatId: string): NewChatProjectAndSettings | undefined
  /** Applies the access and plan mode in `settings` to a chat, but only where they are stricter than its own. */
  restrictChat(chatId: string, settings: NewChatSettings): void
  /**
   * Tells the user about a failure in the background, because the user may be in another chat. The message is already
   * back in its draft.
   */
  onRefused(failure: unknown, conversationId?: string): void
}
