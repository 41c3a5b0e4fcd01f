// The name of the Tarnbot above its turn, and its current activity while it works.
import { StyleSheet, View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import type { TurnHeaderItem } from '@/tarn/conversation/conversationTypes'
import { extractActiveThinkingTitle, formatLiveStatusLine } from '@/tarn/words/liveStatus'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, typography, weights } from '@/ui/theme/theme'
import { COLLAPSED_WORK_LINE_HEIGHT } from './FoldLine'

/**
 * Only the fields that the header draws, so a caller doesn't need a complete `Tarnbot`.
 */
export type TranscriptTarnbot = Pick<Tarnbot, 'name' | 'mascot' | 'color'>

interface TarnbotHeaderProps {
  item: TurnHeaderItem
  agent: TranscriptTarnbot
}

/**
 * Shows only the name for a finished turn, and adds a separator and a status while the turn is
 * live.
 */
export function TarnbotHeader({ item, agent }: TarnbotHeaderProps) {
  const t = useT()
  const styles = useStyles()
  // This return has to stay below the hooks, because a turn changes from live to finished while
  // the header is mounted.
  if (!item.live) {
    return (
      <View style={layout.header}>
        <TarnbotName agent={agent} />
      </View>
    )
  }
  // Waiting takes precedence over thinking and is shown as still text, without the shimmer. The
  // general thinking text appears only if the turn has no active title.
  return (
    <View style={layout.header}>
      <View style={layout.signature}>
        <TarnbotName agent={agent} />
      </View>
      <AppText variant="secondary" tone="inkHint">
        ·
      </AppText>
      {item.waitingFor ? (
        <AppText variant="secondary" numberOfLines={1} style={styles.status}>
          {formatLiveStatusLine(item)}
        </AppText>
      ) : (
        <Shimmer style={styles.status}>{extractActiveThinkingTitle(item) ?? t('Thinking…')}</Shimmer>
      )}
    </View>
  )
}

/**
 * Returns a fragment, so the avatar and the name become direct children of the caller's row and
 * take their spacing from its `gap`.
 */
function TarnbotName({ agent: { name, mascot, color } }: { agent: TranscriptTarnbot }) {
  return (
    <>
      <TarnbotAvatar color={color} icon={mascot} size={sizes.iconSm} />
      <AppText variant="secondary" tone="inkSecondary" numberOfLines={1} style={layout.name}>
        {name}
      </AppText>
    </>
  )
}

/**
 * The minimum height matches that of the status line in `FoldLine`. During a live turn,
 * `signature` limits the name to 45% of the row, so a long name is cut off and leaves room for the
 * status.
 */
const layout = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: COLLAPSED_WORK_LINE_HEIGHT,
    gap: space.sm,
    paddingHorizontal: sizes.screenPadding,
  },
  signature: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    flexShrink: 0,
    maxWidth: '45%',
  },
  name: { flexShrink: 1, fontWeight: weights.medium },
})

/**
 * Takes the width that the name and the separator leave over.
 */
const useStyles = themedStyles(colors => ({
  status: { ...typography.secondary, color: colors.inkSecondary, flex: 1 },
}))
