// A chat of which there is no more to show yet than its header, and what was just said in it.
import type { ReactNode } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnectionBelow } from '@/features/connection/ConnectionBand'
import { useOutgoing } from '@/features/sessions/outgoing'
import { useOpenChat } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { TranscriptLoading } from '@/features/transcript/list/TranscriptLoading'
import { UserBubble } from '@/features/transcript/rows/UserBubble'
import { useT } from '@/i18n'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'

/**
 * The header works from the route alone: until `useOpenChat` finds the chat, the title comes from
 * the address. The fallback uses `??`, so an empty title of a known chat is kept and not replaced.
 * Children, if given, take the place of the waiting messages.
 */
export function ComingChat({ children }: { children?: ReactNode }) {
  const t = useT()
  const { sessionId = '', title } = useAddressParams<{ sessionId?: string; title?: string }>()
  const chat = useOpenChat(sessionId)
  return (
    <SessionScreen
      {...useConnectionBelow()}
      leading={{ icon: 'back', label: t('Back'), onPress: leaveScreen }}
      title={chat?.title ?? title}
    >
      {children ?? <WaitingWords sessionId={sessionId} />}
    </SessionScreen>
  )
}

/**
 * Holding a bubble has no effect here.
 */
const nothing = () => {}

/**
 * Switches between two waiting states: without outgoing messages the transcript's own loading
 * view, otherwise a bubble for each message, even one with empty text, and a spinner after the
 * last.
 */
function WaitingWords({ sessionId }: { sessionId: string }) {
  const { muted } = useColors()
  const { top } = useSessionInsets()
  const messages = useOutgoing(sessionId)
  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render.
  if (messages.length === 0) return <TranscriptLoading />
  return (
    <View style={{ paddingTop: top + space.xl, gap: space.xl }}>
      {messages.map(({ id, text }) => (
        <UserBubble key={id} onHold={nothing}>
          <AppText tone="ink">{text}</AppText>
        </UserBubble>
      ))}
      <ActivityIndicator color={muted} />
    </View>
  )
}
