// The messages of a room, and what its members are doing. Stays scrolled to the end unless the user scrolls up.

import type { ReactElement } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { openFileFromRouteParams } from '@/features/files/browser/openWorkingFile'
import { useOpenDevServerPreview } from '@/features/files/devPreview/useOpenDevServerPreview'
import { LocalPreviewOpener } from '@/features/markdown/markdownContexts'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useScrollController } from '@/features/transcript/list/useScrollController'
import { type TextKey, useT } from '@/i18n'
import { ChatScrollView, ChatScrollViewRow } from '@/platform/chatScroll'
import { FadeInView } from '@/platform/fadeInView'
import { fileOpenRouteParams } from '@/tarn/files/fileToOpen'
import { extractAbsolutePathsFromText } from '@/tarn/files/referencedFiles'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import type { RoomEntry, RoomView } from '@/tarn/tarnbots/chatRoomData'
import { hasWholeMention } from '@/tarn/tarnbots/memberMentions'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { maxContentWidths, sizes, space } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { PendingRoomMessage } from './PendingRoomMessage'
import { ROOM_MEMBER_AVATAR_SIZE, RoomBubble } from './RoomBubble'
import { DeliveryLine, HeldMemberRow } from './RoomMemberStatusRows'
import { OpenRoomMemberFileContext } from './roomMemberFiles'
import type { UnshownRoomMessage } from './usePendingRoomMessages'

interface RoomTranscriptProps {
  view: RoomView
  /** The user's own messages that `view` doesn't contain yet. */
  pendingMessages: readonly UnshownRoomMessage[]
  /** Id of the paused member who is being resumed. */
  resumingId: string | null
  onResume: (memberId: string) => void
}

export function RoomTranscript(props: RoomTranscriptProps) {
  const { view, pendingMessages, resumingId, onResume } = props
  const { entries, deliveries, held: pausedMembers, members } = view
  const lines: Line[] = [
    ...entries.map((entry, index) => ({
      id: entry.id,
      text: entry.text,
      row: (
        <RoomBubble message={entry} isGrouped={hasSameSender(entry, entries[index - 1])} members={members} />
      ),
    })),
    ...pendingMessages.map(({ message, pending }) => ({
      id: outboxTurnId(message.id),
      text: message.text,
      row: <PendingRoomMessage message={message} pending={pending} members={members} />,
    })),
  ]
  const lastMessageLine = lines.at(-1)
  lines.push(
    ...deliveries.map(delivery => ({
      id: `delivery:${delivery.member.id}:${delivery.threadId}`,
      row: <DeliveryLine delivery={delivery} />,
    })),
    ...pausedMembers.map(member => ({
      id: `held:${member.id}`,
      row: <HeldMemberRow pausedMember={member} resuming={resumingId === member.id} onResume={onResume} />,
    })),
  )
  const unansweredText = pendingMessages.length === 0 && findUnansweredText(view)
  if (unansweredText) lines.push({ id: 'unanswered', row: <UnansweredNotice text={unansweredText} /> })
  if (lines.length === 0) return <EmptyRoom view={view} />
  return (
    <RoomLinkProvider view={view}>
      <LineList
        lines={lines}
        lastMessageId={lastMessageLine?.id}
        newestEntry={entries.at(-1)}
        busy={view.working}
      />
    </RoomLinkProvider>
  )
}

interface Line {
  id: string
  text?: string
  row: ReactElement
}

interface LineListProps {
  lines: readonly Line[]
  /** Id of the last line that is a message. */
  lastMessageId: string | undefined
  newestEntry: RoomEntry | undefined
  busy: boolean
}

/** Shows the lines with the same scroll behavior as chat transcripts, where each line counts as a turn. */
function LineList({ lines, lastMessageId, newestEntry, busy }: LineListProps) {
  const { range, scrollController, appearing, scrollView } = useScrollController({
    turns: lines,
    to: 'end',
    getInitialRange: () => ({ from: lines[firstRenderedLineIndex(lines)]!.id }),
    anchor: lastMessageId === undefined ? undefined : { id: lastMessageId, turnId: lastMessageId, text: '' },
    newestEntry,
    busy,
    agent: true,
  })
  return (
    <FadeInView {...appearing.view}>
      <ChatScrollView {...scrollView}>
        {lines.slice(range.start, range.end).map(({ id, row }) => (
          <ChatScrollViewRow
            key={id}
            maxWidth={maxContentWidths.chat}
            onHeight={(height, width) => scrollController.setRowHeight(id, height, width)}
          >
            {row}
          </ChatScrollViewRow>
        ))}
      </ChatScrollView>
    </FadeInView>
  )
}

/** Estimates which line to draw first, so that the lines fill the space between header and composer. */
function firstRenderedLineIndex(lines: readonly Line[]): number {
  let freeHeight = 560
  const first = lines.findLastIndex(({ text = '' }) => {
    freeHeight -= 50 + text.length / 2
    return freeHeight <= 0
  })
  return Math.max(0, first)
}

function hasSameSender(entry: RoomEntry, previous: RoomEntry | undefined): boolean {
  return previous !== undefined && previous.own === entry.own && previous.member?.id === entry.member?.id
}

/** Returns the text to show below the user's last message if nobody will answer it, otherwise null. */
function findUnansweredText({ responder, entries, deliveries, members, question }: RoomView): TextKey | null {
  const last = entries.at(-1)
  if (!last?.own || deliveries.length > 0) return null
  const names = members.map(({ name }) => name.trim())
  const isMentioned = names.some(name => name && hasWholeMention(last.text, name, names))
  if (responder === 'mentions' && !isMentioned) return 'Pick who should answer under the message field.'
  // `question` is undefined if the room was restored from the phone's storage. In that case, somebody may still be
  // working on an answer.
  return question === undefined ? null : 'No one replied to this message.'
}

function UnansweredNotice({ text }: { text: TextKey }) {
  const t = useT()
  return (
    <View style={{ alignItems: 'center', marginTop: 16, paddingHorizontal: sizes.screenPadding }}>
      <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
        {t(text)}
      </AppText>
    </View>
  )
}

/**
 * Opens the files and local previews to which messages link. Members work in their own threads, so links are resolved
 * in the thread of the first member in `deliveries`. If there is none, the room's id is used instead.
 */
function RoomLinkProvider({ view, children }: { view: RoomView; children: ReactElement }) {
  const threadId = view.deliveries[0]?.threadId || view.id
  const openFile = useStableCallback((memberId: string, path: string, line?: number) => {
    const knownAbsolutePaths = view.entries.flatMap(({ text }) => extractAbsolutePathsFromText(text))
    openFileFromRouteParams(
      fileOpenRouteParams(path, {
        projectId: memberId,
        threadId,
        knownAbsolutePaths,
        explicitLine: line,
      }),
    )
  })
  const openPreview = useOpenDevServerPreview(threadId)
  return (
    <OpenRoomMemberFileContext value={openFile}>
      <LocalPreviewOpener value={openPreview}>{children}</LocalPreviewOpener>
    </OpenRoomMemberFileContext>
  )
}

function EmptyRoom({ view }: { view: RoomView }) {
  const t = useT()
  const { top, bottom } = useSessionInsets()
  const { members, name, responder } = view
  const hint =
    responder === 'everyone'
      ? t('Everyone here answers each message.')
      : responder === 'mentions'
        ? t('Pick who should answer under the message field.')
        : t('{name} answers unless you pick someone else.', { name: members[0]?.name ?? '' })
  return (
    <View style={{ ...CENTERED_PAGE, justifyContent: 'center', paddingTop: top, paddingBottom: bottom }}>
      <TarnbotGroupAvatar members={members} size={72} />
      <AppText variant="title" tone="ink" role="heading" style={CENTERED_TEXT}>
        {name}
      </AppText>
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {hint}
      </AppText>
    </View>
  )
}

/**
 * Not a message in the room, but what is shown instead of the transcript: `errorText`, or placeholders while the room
 * is loading.
 */
export function RoomMessage({ errorText, onRetry }: { errorText?: string; onRetry: () => unknown }) {
  const { top, bottom } = useSessionInsets()
  if (errorText === undefined) {
    return (
      <View style={{ paddingTop: top + 16, paddingHorizontal: sizes.screenPadding, gap: space.lg }}>
        <SkeletonCard hasAvatar avatarSize={ROOM_MEMBER_AVATAR_SIZE} />
        <SkeletonCard hasAvatar avatarSize={ROOM_MEMBER_AVATAR_SIZE} />
      </View>
    )
  }
  return (
    <View style={{ ...CENTERED_PAGE, justifyContent: 'center', paddingTop: top, paddingBottom: bottom }}>
      <MissingContentNotice reason={errorText} onRetry={onRetry} />
    </View>
  )
}

const CENTERED_PAGE = { flex: 1, alignItems: 'center', gap: space.lg, paddingHorizontal: space.xxl } as const
