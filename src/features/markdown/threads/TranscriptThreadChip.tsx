// Another chat, named in running text or on a card. A tap opens it.
import { type Href, router } from 'expo-router'
import { createContext, use } from 'react'
import { Pressable } from 'react-native'
import { ConnectionContext } from '@/features/connection/useConnection'
import { chatUrlPath } from '@/features/sessions/chatPlace'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { guardNavigation } from '@/ui/navigation/guardNavigation'
import { AppText } from '@/ui/text/AppText'
import { Text } from '@/ui/text/Text'
import { textColor } from '@/ui/text/textColor'
import { withInlinePadding } from '@/ui/text/withInlinePadding'
import { radii, space, themedStyles, useColors, weights } from '@/ui/theme/theme'

/** The title of a chat that the phone knows. */
export const ThreadTitleLookup = createContext<((threadId: string) => string | undefined) | null>(null)

/** Opens a chat where it belongs: whoever names one seldom knows that. */
export function useOpenThread() {
  const connection = use(ConnectionContext)
  return async (threadId: string, projectIdHint?: string) => {
    haptics.selection()
    const { catalog, command } = connection?.value() ?? {}
    const listed = catalog?.sessions.find(({ id }) => id === threadId)
    const ifStillHere = guardNavigation()
    // The phone knows a hub's workers by itself, or not at all: nobody waits for the computer.
    const hub = listed ? null : await command?.('projectHubs.hubOf', { threadId }).catch(() => null)
    const known = { projectId: projectIdHint ?? listed?.projectId, hubId: hub?.hubId }
    ifStillHere(() => router.push(chatUrlPath(catalog ?? { tarnbots: [] }, threadId, known) as Href))
  }
}

interface TranscriptThreadChipProps {
  threadId: string
  /** Shown in place of the chat's title. */
  label?: string
  projectIdHint?: string
  /** A link in running text instead of a pill. */
  inline?: boolean
}

const SHORT_ID_LENGTH = 12

export function TranscriptThreadChip({ threadId, label, projectIdHint, inline }: TranscriptThreadChipProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const knownTitle = use(ThreadTitleLookup)?.(threadId)
  const text = label?.trim() || knownTitle?.trim() || threadId.slice(0, SHORT_ID_LENGTH)
  const openThread = useOpenThread()
  const open = () => void openThread(threadId, projectIdHint)
  if (inline) {
    return (
      <Text testID="transcript-thread-chip" role="link" style={styles.link} onPress={open}>
        {withInlinePadding(<Text style={styles.underlined}>{text}</Text>)}
      </Text>
    )
  }
  return (
    <Pressable
      testID="transcript-thread-chip"
      role="button"
      onPress={open}
      style={({ pressed }) => [styles.pill, pressed && styles.pressed]}
    >
      <Icon name="chat" size={12} color={accent} />
      <AppText variant="captionMedium" tone="accent" numberOfLines={1} style={styles.text}>
        {text}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  link: { color: textColor(colors, 'accent'), fontWeight: weights.medium },
  // Not on the link itself, which also holds the spaces around the words.
  underlined: { textDecorationLine: 'underline' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    maxWidth: '100%',
    gap: space.xs,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { opacity: 0.72 },
  text: { flexShrink: 1 },
}))
