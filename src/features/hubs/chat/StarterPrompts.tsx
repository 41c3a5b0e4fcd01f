// Suggested first messages for a hub, each sent with one tap.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import { useOutgoing, useQueued } from '@/features/sessions/outgoingMessages'
import { sendMessageToChat } from '@/features/sessions/useChatSendActions'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { GreetingPage } from '@/features/shell/frame/GreetingPage'
import { getLanguage, useT } from '@/i18n'
import { useKeyboardAnimation } from '@/platform/keyboard'
import { isFromUser } from '@/tarn/conversation/userMessageDisplay'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT, CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { HUB_STARTER_PROMPTS, type HubStarterPrompt } from './hubStarterPrompts'
import type { HubSummary } from './useHubSummary'

interface StarterPromptsProps {
  chatId: string
  /** Taps are ignored while this returns false. */
  isVisible?: () => boolean
}

function StarterPrompts({ chatId, isVisible }: StarterPromptsProps) {
  const t = useT()
  const styles = useStyles()
  const { accent } = useColors()
  const status = useConversation(chatId, false)
  const { busy, run } = useOneAtATime({ trackTitle: useTrackChatTitle(chatId) })
  const [sentId, setSentId] = useState<string | null>(null)
  const send = ({ id, prompt }: HubStarterPrompt) =>
    run(t('Couldn’t send prompt'), async () => {
      setSentId(id)
      haptics.selection()
      await sendMessageToChat(chatId, status, prompt[getLanguage()], [])
    })
  return (
    <View style={styles.pills}>
      {HUB_STARTER_PROMPTS.map(starter => (
        <Pressable
          key={starter.id}
          role="button"
          aria-disabled={busy}
          disabled={busy}
          hitSlop={(sizes.touch - PILL_HEIGHT) / 2}
          onPress={() => {
            if (isVisible?.() !== false) void send(starter)
          }}
          style={({ pressed }) => [
            styles.pill,
            pressed && styles.pressed,
            busy && starter.id !== sentId && styles.waiting,
          ]}
        >
          <Icon name={starter.icon} size={15} color={accent} />
          <AppText variant="secondary" tone="ink" numberOfLines={1}>
            {t(starter.label)}
          </AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * True if the coordinator has written first and the user hasn't replied yet. False while the coordinator works or asks
 * something, and while older turns aren't loaded, because the user may have written in them.
 */
export function useIsAwaitingFirstMessage(chatId: string): boolean {
  const { known, busy, question } = useConversation(chatId, false)
  const { turns, hasOlder } = useConversationTurns(chatId)
  const unsentCount = useOutgoing(chatId).length + useQueued(chatId).length
  const hasUserMessage = turns.some(({ items }) => items.some(isFromUser))
  const isStartLoaded = known && turns.length > 0 && !hasOlder
  return isStartLoaded && !hasUserMessage && unsentCount === 0 && !busy && !question
}

/** Shows the starter prompts above the composer, for a chat in which only the coordinator has written. */
export function StarterPromptsAboveComposer({ chatId }: { chatId: string }) {
  return (
    <View style={{ paddingHorizontal: sizes.screenPadding, paddingBottom: space.lg }}>
      <StarterPrompts chatId={chatId} />
    </View>
  )
}

/** Fills a hub's chat before the first message. While the goal is unknown, a blank line takes its place. */
export function HubGreeting({ chatId, name, icon, color, goal }: HubSummary) {
  const t = useT()
  const styles = useStyles()
  const { progress } = useKeyboardAnimation()
  return (
    <GreetingPage>
      <View style={styles.greeting}>
        <ProjectGlyph icon={icon} color={color} size={48} />
        <AppText variant="title" tone="ink" role="heading" numberOfLines={2} style={CENTERED_TRUNCATED_TEXT}>
          {name}
        </AppText>
        <AppText tone="inkSecondary" style={[CENTERED_TEXT, styles.goal]}>
          {typeof goal === 'string'
            ? goal.trim() ||
              t('Your project coordinator is ready. Pick a starting point or ask anything below.')
            : ' '}
        </AppText>
        {/* The greeting fades out while the keyboard is open. Ignore taps on its invisible buttons. */}
        <StarterPrompts chatId={chatId} isVisible={() => progress.get() < 0.5} />
      </View>
    </GreetingPage>
  )
}

const PILL_HEIGHT = 38

const useStyles = themedStyles(colors => ({
  greeting: { alignItems: 'center', alignSelf: 'center', gap: space.lg, maxWidth: 420 },
  goal: { maxWidth: 320, marginBottom: space.md },
  pills: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: space.md },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: PILL_HEIGHT,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.panel,
  },
  pressed: { opacity: 0.72 },
  waiting: { opacity: 0.48 },
}))
