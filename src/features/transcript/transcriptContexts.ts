// Contexts that pass data and actions from the surrounding screen to the rows of a transcript. If a context isn't
// provided, the rows hide the features that need it.
import { type ComponentRef, type ComponentType, createContext } from 'react'
import type { View } from 'react-native'
import type { FileExistenceChecker } from '@/features/markdown/markdownContexts'
import type { ConversationNoticeItem } from '@/tarn/conversation/conversationTypes'
import type { Attachment } from '@/tarn/outgoing/attachments'

export type BooleanOrRef = boolean | { readonly current: boolean }
/**
 * Whether the transcript is already visible. Only rows that are added later are animated. `Transcript` provides a ref,
 * so that a change doesn't render all rows again. A boolean is only used outside of `Transcript`, mainly in tests.
 */
export const TranscriptOpened = createContext<BooleanOrRef>(false)
export const readBooleanOrRef = (value: BooleanOrRef) => (typeof value === 'boolean' ? value : value.current)

/**
 * Position of a turn in its chat: older (`past`), last in a Tarnbot's chat (`newest`), or last in any other chat
 * (`open`). An `open` turn may still be running. This is a context, so that a new turn doesn't render the whole previous
 * turn again.
 */
export type TurnPosition = 'past' | 'newest' | 'open'
export const TurnPositionContext = createContext<TurnPosition>('past')

/** The views of all rendered items by item id. The search in a chat uses them to scroll to a match. */
export const TranscriptItemViewsContext = createContext<Map<string, ComponentRef<typeof View>>>(new Map())

/**
 * Creates the function that checks whether a file mentioned in the text exists. Needs the turn's id, because the same
 * name can refer to different files in different turns.
 */
export const FileExistenceCheckerContext = createContext<((turnId: string) => FileExistenceChecker) | null>(
  null,
)

export const TranscriptConversationId = createContext<string | undefined>(undefined)

/** Attachments of messages that the computer doesn't have yet, by message id. */
export const LocalAttachmentPreviews = createContext<ReadonlyMap<string, readonly Attachment[]>>(new Map())

/** Opens the changes in the chat's project. Null if there are none to show. */
export const TranscriptViewChanges = createContext<(() => void) | null>(null)

/** Shows the details of an error. */
export type ShowErrorDetails = (notice: ConversationNoticeItem) => void

/**
 * A component that is rendered below each message of the user, for example to show the work that this message has
 * started.
 */
export const UserMessageFooterContext = createContext<ComponentType<{
  messageId: string
  gutter: number
}> | null>(null)
