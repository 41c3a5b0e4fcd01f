// What was said in a room, and what its members are doing. It stays at its end as long as the reader does.

import type { ReactElement } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { openNamedFile } from '@/features/files/browser/openWorkingFile'
import { useOpenPreview } from '@/features/files/devPreview/useOpenPreview'
import { LocalPreviewOpener } from '@/features/markdown/contexts'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { usePlacement } from '@/features/transcript/list/usePlacement'
import { type TextKey, useT } from '@/i18n'
import { Appearing } from '@/platform/appearing'
import { ChatRow, ChatScrollView } from '@/platform/chatScroll'
import { extractAbsolutePathsFromText } from '@/tarn/files/mentions'
import { fileOpenRouteParams } from '@/tarn/files/openTarget'
import { outboxTurnId, pendingAmong } from '@/tarn/outgoing/deliveredMessages'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { hasWholeMention } from '@/tarn/tarnbots/mentions'
import type { RoomEntry, RoomView } from '@/tarn/tarnbots/rooms'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { sizes, space, widths } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { BubbleOnItsWay } from './BubbleOnItsWay'
import { DeliveryLine, HeldMemberRow } from './MemberRows'
import { MemberFileOpener } from './memberFiles'
import { FACE, RoomBubble } from './RoomBubble'

interface RoomTranscriptProps {
  view: RoomView
  /** The user's own messages that it doesn't hold yet. */
  onTheirWay: readonly OutgoingMessage[]
  /** The member whose answer is being let go on. */
  resumingId: string | null
  onResume: (memberId: string) => void
}

export function RoomTranscript(props: RoomTranscriptProps) {
  const { view, onTheirWay, resumingId, onResume } = props
  const { entries, deliveries, held, members } = view
  const lines: Line[] = [
    ...entries.map((entry, place) => ({
      id: entry.id,
      text: entry.text,
      row: <RoomBubble entry={entry} joined={isJoined(entry, entries[place - 1])} members={members} />,
    })),
    ...onTheirWay.map(message => ({
      id: outboxTurnId(message.id),
      text: message.text,
      row: <BubbleOnItsWay message={message} pending={pendingAmong(onTheirWay, message)} members={members} />,
    })),
  ]
  const said = lines.at(-1)
  lines.push(
    ...deliveries.map(delivery => ({
      id: `delivery:${delivery.member.id}:${delivery.threadId}`,
      row: <DeliveryLine delivery={delivery} />,
    })),
    ...held.map(member => ({
      id: `held:${member.id}`,
      row: <HeldMemberRow member={member} resuming={resumingId === member.id} onResume={onResume} />,
    })),
  )
  const unanswered = onTheirWay.length === 0 && whyUnanswered(view)
  if (unanswered) lines.push({ id: 'unanswered', row: <Unanswered why={unanswered} /> })
  if (lines.length === 0) return <EmptyRoom view={view} />
  return (
    <RoomLinks view={view}>
      <Lines lines={lines} said={said?.id} newest={entries.at(-1)} busy={view.working} />
    </RoomLinks>
  )
}

interface Line {
  id: string
  text?: string
  row: ReactElement
}

interface LinesProps {
  lines: readonly Line[]
  /** The last one that somebody said. */
  said: string | undefined
  newest: RoomEntry | undefined
  busy: boolean
}

/** A list like that of a chat: each line is a turn to it. */
function Lines({ lines, said, newest, busy }: LinesProps) {
  const { range, placement, appearing, scrollView } = usePlacement({
    turns: lines,
    to: 'end',
    drawnFirst: () => ({ from: lines[firstDrawn(lines)]!.id }),
    anchor: said === undefined ? undefined : { id: said, turnId: said, text: '' },
    newest,
    busy,
    agent: true,
  })
  return (
    <Appearing {...appearing.view}>
      <ChatScrollView {...scrollView}>
        {lines.slice(range.start, range.end).map(({ id, row }) => (
          <ChatRow key={id} maxWidth={widths.chat} onHeight={height => placement.rowMeasured(id, height)}>
            {row}
          </ChatRow>
        ))}
      </ChatScrollView>
    </Appearing>
  )
}

/** From it on they fill about what is free between header and composer. */
function firstDrawn(lines: readonly Line[]): number {
  let room = 560
  const first = lines.findLastIndex(({ text = '' }) => {
    room -= 50 + text.length / 2
    return room <= 0
  })
  return Math.max(0, first)
}

/** Said by the same one as the line before it. */
function isJoined(entry: RoomEntry, before: RoomEntry | undefined): boolean {
  return before !== undefined && before.own === entry.own && before.member?.id === entry.member?.id
}

/** What to say below a last message that nobody answers any more. */
function whyUnanswered({ responder, entries, deliveries, members, question }: RoomView): TextKey | null {
  const last = entries.at(-1)
  if (!last?.own || deliveries.length > 0) return null
  const names = members.map(({ name }) => name.trim())
  const isAsked = names.some(name => name && hasWholeMention(last.text, name, names))
  if (responder === 'mentions' && !isAsked) return 'Pick who should answer under the message field.'
  // Of a kept room nobody knows what its members do.
  return question === undefined ? null : 'No one replied to this message.'
}

function Unanswered({ why }: { why: TextKey }) {
  const t = useT()
  return (
    <View style={{ alignItems: 'center', marginTop: 16, paddingHorizontal: sizes.screenPadding }}>
      <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
        {t(why)}
      </AppText>
    </View>
  )
}

/** The members' own threads know the files and servers that they speak of. */
function RoomLinks({ view, children }: { view: RoomView; children: ReactElement }) {
  const threadId = view.deliveries[0]?.threadId || view.id
  const openFile = useStableCallback((memberId: string, path: string, line?: number) => {
    const knownAbsolutePaths = view.entries.flatMap(({ text }) => extractAbsolutePathsFromText(text))
    openNamedFile(
      fileOpenRouteParams(path, {
        projectId: memberId,
        threadId,
        knownAbsolutePaths,
        explicitLine: line,
      }),
    )
  })
  const openPreview = useOpenPreview(threadId)
  return (
    <MemberFileOpener value={openFile}>
      <LocalPreviewOpener value={openPreview}>{children}</LocalPreviewOpener>
    </MemberFileOpener>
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
    <View style={{ ...PLACED, justifyContent: 'center', paddingTop: top, paddingBottom: bottom }}>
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

/** In place of the transcript: without a text, while the room is being read. */
export function RoomMessage({ text, onRetry }: { text?: string; onRetry: () => unknown }) {
  const { top, bottom } = useSessionInsets()
  if (text === undefined) {
    return (
      <View style={{ paddingTop: top + 16, paddingHorizontal: sizes.screenPadding, gap: space.lg }}>
        <SkeletonCard hasAvatar avatarSize={FACE} />
        <SkeletonCard hasAvatar avatarSize={FACE} />
      </View>
    )
  }
  return (
    <View style={{ ...PLACED, justifyContent: 'center', paddingTop: top, paddingBottom: bottom }}>
      <Missing reason={text} onRetry={onRetry} />
    </View>
  )
}

const PLACED = { flex: 1, alignItems: 'center', gap: space.lg, paddingHorizontal: space.xxl } as const
