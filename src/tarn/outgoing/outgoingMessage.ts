// A message that the user has sent and the computer has not yet been seen to receive.
import type { AppMention } from '../appChatReference'
import type { NewChatProjectAndSettings } from '../models/newChatSettings'
import type { Attachment } from './attachments'

export interface OutgoingMessage {
  /** The pairing that it belongs to; absent when there was none. */
  owner?: string
  /** Goes with the message, and is how it is recognised in the conversation. */
  id: string
  /** For a new chat, the id that the phone chose for it. */
  conversationId: string
  text: string
  attachments: readonly Attachment[]
  createdAt: number
  /** "uploading": its files go first, and it can still be taken back. "unsure": it may or may not have arrived. */
  state: 'waiting' | 'uploading' | 'sending' | 'unsure'
  /** It is sent again after it was "unsure": an earlier attempt may have brought it there. */
  again?: true
  /** The window of a browser that sends it. */
  window?: string
  appMention?: AppMention
  /** In a group chat: the members who are asked to answer. */
  picked?: readonly string[]
  /** In a group chat: the last line that stood there when it was written. */
  after?: string
  /** Joins the running turn. */
  steer?: true
  /** The user knows that it waits for another computer than the paired one. */
  known?: true
  /** On the first message of a new chat. */
  start?: NewChatProjectAndSettings
}
