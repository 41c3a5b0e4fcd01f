// What the screen around a transcript lends its rows. Rows leave out what nobody lends.
import { type ComponentRef, type ComponentType, createContext } from 'react'
import type { View } from 'react-native'
import type { FilePathResolver } from '@/features/markdown/markdownContexts'
import type { ConversationNoticeItem } from '@/tarn/conversation/types'
import type { Attachment } from '@/tarn/outgoing/attachments'

/**
 * Whether the transcript stood still already when a row was first drawn: only what comes after that moves in.
 * A holder lets the list say so without drawing its rows again.
 */
export type TranscriptOpenedValue = boolean | { readonly current: boolean }
export const TranscriptOpened = createContext<TranscriptOpenedValue>(false)
export const hasTranscriptOpened = (opened: TranscriptOpenedValue) =>
  typeof opened === 'boolean' ? opened : opened.current

/**
 * How a row's turn stands in its chat: before the newest one, as the newest, or as one that may also be edited and
 * tried again. Rows ask here, so that a new turn redraws what says so and not the whole turn before it.
 */
export type TurnRecency = 'past' | 'newest' | 'open'
export const TurnRecencyContext = createContext<TurnRecency>('past')

/** The rows of what was said, by item, as long as they are drawn: a search looks for its words in them. */
export const TranscriptItemViewsContext = createContext<Map<string, ComponentRef<typeof View>>>(new Map())

/** By the turn's id: what a name means depends on the files that its turn is about. */
export const CreateFilePathResolverContext = createContext<((turnId: string) => FilePathResolver) | null>(
  null,
)

export const TranscriptConversationId = createContext<string | undefined>(undefined)

/** The files of messages that only this phone has yet, by the message's id. */
export const LocalAttachmentPreviews = createContext<ReadonlyMap<string, readonly Attachment[]>>(new Map())

/** Opens the changes of the chat's project; null where there are none to show. */
export const TranscriptViewChanges = createContext<(() => void) | null>(null)

/** Explains an error that a row names. */
export type ShowErrorDetails = (notice: ConversationNoticeItem) => void

/** What a screen has to tell under a message of the user, as the work that it caused. It may draw nothing. */
export const UserMessageFooterContext = createContext<ComponentType<{
  messageId: string
  gutter: number
}> | null>(null)
