// Who carries messages and files to the paired computer. The workspace lends one while it is there.
import type { Stop } from '../clock'
import type { UploadedRef } from '../live/records'
import type { OutgoingMessage } from './outgoingMessage'
import type { AttachmentUploader } from './uploads'

export interface MessageSender {
  isOnline(): boolean
  /** Tells when the computer comes or goes, and when more is known of a conversation. */
  onChange(listener: () => void): Stop
  uploaderFor(conversationId: string): AttachmentUploader
  cancelUpload(ref: UploadedRef): Promise<unknown>
  /**
   * Shows the message at once, and lets it go to the computer when `beforeSend` resolves; where that rejects, it stays
   * here. Resolves once the computer has it.
   */
  send(message: OutgoingMessage, beforeSend: () => Promise<void>): Promise<unknown>
  /** Whether the phone already sees it in its conversation. */
  hasArrived(message: OutgoingMessage): boolean
  /** Whether the computer has a message that was taken back. A chat that was only made for it is there no longer then. */
  isOnComputer(message: OutgoingMessage): Promise<boolean>
  /** The chats that the computer lists; another list whenever that changed, and null until it has told. */
  chats(): readonly { readonly id: string }[] | null
  hasConversation(conversationId: string): Promise<boolean>
  /** Of a message that nobody waits for any more. It is back in its draft; the user may be in another chat. */
  onRefused(failure: unknown, conversationId?: string): void
}
