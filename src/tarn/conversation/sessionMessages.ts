// Finds messages between chats in the tool calls that sent or received them.
import { firstNonBlankText, type UnknownRecord } from '../tools/payloadValues'
import type { InterSessionMessage, StructuredInputEntry } from './conversationTypes'

/**
 * The anchors demand the whole name, in upper or lower case and with or without `tarn_`:
 * `tarn_send_message` matches, `send_message_draft` doesn't.
 */
const MESSAGE_TOOLS =
  /^(?:tarn_)?(?:send_message|sendmessage|receive_message|peer_message|session_message|agent_message|message_session|inter_session_message)$/i
const MESSAGE_KINDS = /inter_?session|peer_?message|session_?message/i

interface ReportedCall {
  activityKind: string
  toolName: string | undefined
  itemType: string
  payload: UnknownRecord
  data: UnknownRecord
  input: readonly StructuredInputEntry[] | undefined
}

export function extractInterSessionMessage(call: ReportedCall, at: number): InterSessionMessage | undefined {
  const { payload, data } = call
  // The order of the input decides which entry is found, not the order of `keys`.
  const argument = (...keys: string[]) => call.input?.find(({ key }) => keys.includes(key))?.value
  const messageOf = (sender: string | undefined, body: string | undefined) =>
    sender && body ? { sender, body, at } : undefined

  // A `fromSession` is enough to prove a message, whatever the tool is called. If no body is found
  // with it, the result is undefined and the pairs further down aren't tried.
  const fromSession = firstNonBlankText(payload.fromSession, data.fromSession) ?? argument('fromSession')
  if (fromSession) {
    const body = firstNonBlankText(payload.body, payload.message, data.body, data.message)
    return messageOf(fromSession, body ?? argument('body', 'message', 'text'))
  }
  const isMessage =
    MESSAGE_TOOLS.test(call.toolName?.trim() ?? '') ||
    MESSAGE_KINDS.test(call.activityKind) ||
    MESSAGE_KINDS.test(call.itemType)
  if (!isMessage) return undefined
  // Sender and body must come from the same source. A sender in the input and a body in the
  // payload don't make a message, so the search goes on with the next pair.
  return (
    messageOf(argument('from', 'sender'), argument('message', 'body', 'text')) ??
    messageOf(
      firstNonBlankText(payload.sender, payload.from),
      firstNonBlankText(payload.body, payload.message),
    ) ??
    messageOf(firstNonBlankText(data.sender, data.from), firstNonBlankText(data.body, data.message))
  )
}
