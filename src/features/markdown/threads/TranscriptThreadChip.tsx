// A link to another chat, within text or on a card.
import { type Href, router } from 'expo-router'
import { createContext, use } from 'react'
import { Pressable } from 'react-native'
import { ConnectionContext } from '@/features/connection/useConnection'
import { chatUrlPath } from '@/features/sessions/chatProject'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { Text } from '@/ui/text/Text'
import { withInlinePadding } from '@/ui/text/withInlinePadding'
import { radii, space, themedStyles, useColors, weights } from '@/ui/theme/theme'

/** Returns the title of a chat, or undefined if the phone doesn't know the chat. */
export const ThreadTitleLookup = createContext<((threadId: string) => string | undefined) | null>(null)

/** Returns a function that opens a chat within its project or hub. Callers usually know only the id of the chat. */
export function useThreadOpener() {
  const connection = use(ConnectionContext)
  return async (threadId: string, projectIdHint?: string) => {
    haptics.selection()
    const { catalog, command } = connection?.value() ?? {}
    const listed = catalog?.sessions.find(({ id }) => id === threadId)
    const ifStillHere = guardNavigation()
    // The phone handles this request itself, with its own list of hubs, so the user doesn't wait for the computer.
    const hub = listed ? null : await command?.('projectHubs.hubOf', { threadId }).catch(() => null)
    const origin = { projectId: projectIdHint ?? listed?.projectId, hubId: hub?.hubId }
    ifStillHere(() => router.push(chatUrlPath(catalog ?? { tarnbots: [] }, threadId, origin) as Href))
  }
}

interface TranscriptThreadChipProps {
  threadId: string
  /** Shown instead of the chat's title. */
  label?: string
  projectIdHint?: string
  /** Renders a text link instead of a pill. */
  inline?: boolean
}

const SHORT_ID_LENGTH = 12

export function TranscriptThreadChip({ threadId, label, projectIdHint, inline }: TranscriptThreadChipProps) {
  const styles = useStyles()
  const { accent } = useColors()
  const knownTitle = use(ThreadTitleLookup)?.(threadId)
  const text = label?.trim() || knownTitle?.trim() || threadId.slice(0, SHORT_ID_LENGTH)
  const openThread = useThreadOpener()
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
  link: { color: readableTextColor(colors, 'accent'), fontWeight: weights.medium },
  // Only for the words of a link. The link itself also contains the spaces around the words, which must not be
  // underlined.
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
