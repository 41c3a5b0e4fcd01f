// A message that the user has sent, but which the computer hasn't confirmed yet.
import type { AppMention } from '../appChatReference'
import type { NewChatProjectAndSettings } from '../models/newChatSettings'
import type { Attachment } from './attachments'

export interface OutgoingMessage {
  /** The pairing for which the message was written. Missing if there was none. */
  owner?: string
  /** Sent with the message. The phone recognizes the message in its conversation by this id. */
  id: string
  /** For a new chat, this is an id that the phone has chosen. */
  conversationId: string
  text: string
  attachments: readonly Attachment[]
  createdAt: number
  /**
   * "uploading": the files are sent first, and the message can still be taken back. "unsure": the message may or may
   * not have arrived.
   */
  state: 'waiting' | 'uploading' | 'sending' | 'unsure'
  /** Set if the message was "unsure" and is being sent again. An earlier attempt may have arrived. */
  again?: true
  /** The browser window that sends the message. */
  window?: string
  appMention?: AppMention
  /** In a group chat: the members who are asked to answer. */
  picked?: readonly string[]
  /** In a group chat: id of the last line that existed when the message was written. */
  after?: string
  /** The message joins the running turn. */
  steer?: true
  /** Set once the user knows that the message is waiting for a computer other than the paired one. */
  known?: true
  /** Only set on the first message of a new chat. */
  start?: NewChatProjectAndSettings
}
