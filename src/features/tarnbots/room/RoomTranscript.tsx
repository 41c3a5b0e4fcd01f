// What was said in a room, and what its members are doing. It stays at its end as long as the reader does.
import { useIsFocused, useRouter } from 'expo-router'
import { type ReactElement, startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type ScaledSize, useWindowDimensions, View } from 'react-native'
import { useOpenPreview } from '@/features/files/devPreview/useOpenPreview'
import { LocalPreviewOpener } from '@/features/markdown/contexts'
import { showJump, useJumpTarget, useJumpToEnd } from '@/features/shell/frame/jumpToEnd'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { afterNewContent, FOLLOW_START, type FollowState } from '@/features/transcript/list/scrollRules'
import { useT } from '@/i18n'
import { ChatRow, type ChatScrollHandle, ChatScrollView } from '@/platform/chatScroll'
import { useSharedValue } from '@/platform/motion'
import { extractAbsolutePathsFromText } from '@/tarn/files/mentions'
import { fileOpenRouteParams } from '@/tarn/files/openTarget'
import { outboxTurnId } from '@/tarn/outgoing/deliveredMessages'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { hasWholeMention } from '@/tarn/tarnbots/mentions'
import type { RoomView } from '@/tarn/tarnbots/rooms'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { sizes, space, widths } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { TarnbotGroupAvatar } from '../TarnbotGroupAvatar'
import { useFindFolder } from '../useFindFolder'
import { BubbleOnItsWay } from './BubbleOnItsWay'
import { DeliveryLine, HeldMemberRow } from './MemberRows'
import { MemberFileOpener } from './memberFiles'
import { FACE, RoomBubble } from './RoomBubble'

/** Above what the frame keeps free. */
const END_ROOM = 32
/** This near to the end the reader follows what comes. */
const AT_END = 80
/** What fills the display is drawn first, the rest once that can be read. */
const REST_AFTER_MS = 320
/** With each look further back. */
const PAGE = 40
const NEAR_START = 600

interface RoomTranscriptProps {
  view: RoomView
  /** The user's own messages that it doesn't hold yet. */
  onTheirWay: readonly OutgoingMessage[]
  /** The member whose answer is being let go on. */
  resumingId: string | null
  onResume: (memberId: string) => void
}

export function RoomTranscript({ view, onTheirWay, resumingId, onResume }: RoomTranscriptProps) {
  const { entries, deliveries, held, members } = view
  const window = useWindowDimensions()
  const [further, setWanted] = useState(0)
  const wanted = further || filling(entries, window)
  useEffect(() => {
    const drawRest = () => startTransition(() => setWanted(PAGE))
    const timer = setTimeout(drawRest, REST_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  const { top, bottom, keyboardOffset, extraContentPadding } = useSessionInsets()
  const slack = useSharedValue(0)
  const follow = useFollowedEnd(top, bottom + END_ROOM, entries.at(-1)?.id)
  const first = Math.max(0, entries.length - wanted)
  // What the user says comes into sight, wherever he was reading.
  const latestOwn = onTheirWay.at(-1)?.id
  const followNow = follow.follow
  useLayoutEffect(() => {
    if (latestOwn !== undefined) followNow()
  }, [latestOwn, followNow])

  const rows: { key: string; row: ReactElement }[] = [
    ...entries.slice(first).map((entry, place) => {
      const joined = isJoined(entries, first + place)
      return { key: entry.id, row: <RoomBubble entry={entry} joined={joined} members={members} /> }
    }),
    ...onTheirWay.map(message => ({
      key: outboxTurnId(message.id),
      row: <BubbleOnItsWay message={message} members={members} />,
    })),
    ...deliveries.map(delivery => ({
      key: `delivery:${delivery.member.id}:${delivery.threadId}`,
      row: <DeliveryLine delivery={delivery} />,
    })),
    ...held.map(member => ({
      key: `held:${member.id}`,
      row: <HeldMemberRow member={member} resuming={resumingId === member.id} onResume={onResume} />,
    })),
  ]
  if (isHeardByNobody(view) && onTheirWay.length === 0) rows.push({ key: 'unheard', row: <Unheard /> })
  if (rows.length === 0) return <EmptyRoom view={view} />
  return (
    <RoomLinks view={view}>
      <ChatScrollView
        ref={follow.list}
        paddingTop={top}
        paddingBottom={bottom + END_ROOM}
        standsAtBottom
        slack={slack}
        growth={extraContentPadding}
        keyboardOffset={keyboardOffset}
        onMeasure={follow.measured}
        onScroll={y => {
          follow.scrolled(y)
          if (y < NEAR_START && first > 0 && wanted >= PAGE) setWanted(entries.length - first + PAGE)
        }}
        onPressed={nothing}
        onTaken={nothing}
        onRested={nothing}
      >
        {rows.map(({ key, row }) => (
          <FollowedRow key={key} id={key} onHeight={follow.rowMeasured}>
            {row}
          </FollowedRow>
        ))}
      </ChatScrollView>
    </RoomLinks>
  )
}

/** Said by the same one as the line before it. */
function isJoined(entries: RoomView['entries'], index: number): boolean {
  const [before, entry] = [entries[index - 1], entries[index]]
  return before !== undefined && before.own === entry?.own && before.member?.id === entry.member?.id
}

/**
 * How many of the last lines stand between header and composer. Each is taken to be as low as it can be: one too many
 * costs a moment, one too few leaves a gap.
 */
function filling(entries: RoomView['entries'], { width, height }: ScaledSize): number {
  const lettersAcross = (Math.min(width, widths.chat) - 70) / 7
  let room = 0.75 * height
  const first = entries.findLastIndex(({ text, own }, index) => {
    const lines = text.split('\n').reduce((sum, line) => sum + Math.ceil(line.length / lettersAcross), 0)
    const around = isJoined(entries, index) ? (own ? 20 : 35) : own ? 30 : 60
    room -= 24 * lines + around
    return room <= 0
  })
  return entries.length - Math.max(0, first)
}

/** Where only those answer who are asked, and nobody was. */
function isHeardByNobody({ responder, entries, deliveries, members }: RoomView): boolean {
  const last = entries.at(-1)
  if (responder !== 'mentions' || !last?.own || deliveries.length > 0) return false
  const names = members.map(({ name }) => name.trim())
  return !names.some(name => name && hasWholeMention(last.text, name, names))
}

function Unheard() {
  const t = useT()
  return (
    <View style={{ alignItems: 'center', marginTop: 16, paddingHorizontal: sizes.screenPadding }}>
      <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
        {t('Pick who should answer under the message field.')}
      </AppText>
    </View>
  )
}

const nothing = () => {}

interface FollowedRowProps {
  id: string
  onHeight: (id: string, height: number | null) => void
  children: ReactElement
}

function FollowedRow({ id, onHeight, children }: FollowedRowProps) {
  useEffect(() => () => onHeight(id, null), [id, onHeight])
  return (
    <ChatRow maxWidth={widths.chat} onHeight={height => onHeight(id, height)}>
      {children}
    </ChatRow>
  )
}

/** Keeps the list at its end while the reader is there, and offers him a way back when he isn't. */
function useFollowedEnd(top: number, bottom: number, latestId: string | undefined) {
  const list = useRef<ChatScrollHandle>(null)
  const jump = useJumpToEnd()
  const focused = useIsFocused()
  const state = useRef({
    reading: FOLLOW_START,
    viewport: 0,
    inset: 0,
    around: top + bottom,
    heights: new Map<string, number>(),
  })
  const endOf = () => {
    const { viewport, inset, around, heights } = state.current
    const content = [...heights.values()].reduce((sum, height) => sum + height, around)
    // Few lines stand at the bottom: they take the whole window.
    return Math.max(content, viewport) + inset - viewport
  }
  const toEnd = useStableCallback(() => {
    const { reading, viewport } = state.current
    if (reading.following && viewport > 0) list.current?.scrollTo(endOf(), false)
  })
  const setReading = useStableCallback((next: FollowState) => {
    if (next === state.current.reading) return
    state.current.reading = next
    if (jump && focused) showJump(jump, next)
  })
  const readingNow = useStableCallback(() => state.current.reading)
  const jumpToEnd = useStableCallback(() => list.current?.scrollTo(endOf(), true))
  useJumpTarget(focused, jumpToEnd, readingNow)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the news is that there is another last entry
  useEffect(() => setReading(afterNewContent(state.current.reading)), [latestId, setReading])
  const measured = useStableCallback((measures: { viewport?: number; inset?: number }) => {
    Object.assign(state.current, measures)
    toEnd()
  })
  const rowMeasured = useStableCallback((id: string, height: number | null) => {
    const { heights } = state.current
    if (height === null) heights.delete(id)
    else heights.set(id, height)
    toEnd()
  })
  // The composer has become taller, or there is one only now.
  useLayoutEffect(() => {
    state.current.around = top + bottom
    toEnd()
  }, [toEnd, top, bottom])
  const scrolled = useStableCallback((y: number) => {
    const { reading } = state.current
    if (y >= endOf() - AT_END) setReading(FOLLOW_START)
    else if (reading.following) setReading({ following: false, unseen: false })
  })
  const follow = useStableCallback(() => {
    setReading(FOLLOW_START)
    toEnd()
  })
  return { list, measured, rowMeasured, scrolled, follow }
}

/** The members' own threads know the files and servers that they speak of. */
function RoomLinks({ view, children }: { view: RoomView; children: ReactElement }) {
  const router = useRouter()
  const threadId = view.deliveries[0]?.threadId || view.id
  const findFolder = useFindFolder()
  const openFile = useStableCallback(async (memberId: string, path: string, line?: number) => {
    const knownAbsolutePaths = view.entries.flatMap(({ text }) => extractAbsolutePathsFromText(text))
    const params = fileOpenRouteParams(path, { knownAbsolutePaths, explicitLine: line, threadId })
    const projectId = await findFolder(memberId, params.path)
    router.push({ pathname: '/file', params: { ...params, ...(projectId && { projectId }) } })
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
export function RoomMessage({ text }: { text?: string }) {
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
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {text}
      </AppText>
    </View>
  )
}

const PLACED = { flex: 1, alignItems: 'center', gap: space.lg, paddingHorizontal: space.xxl } as const
