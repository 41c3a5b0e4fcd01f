// Settings tab that shows how many tokens the chats of a hub have used.
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums } from '@/ui/theme/theme'
import { formatTokenCount } from './formatTokenCount'
import { TWO_LINE_ROW_STYLE } from './TitleAndHint'
import type { ProjectSettingsData } from './toProjectSettingsData'

/**
 * Shows the token usage of a hub as a row of total figures, followed by a card with one row for
 * each thread. It only formats what `usage` contains: the totals are taken as given and aren't
 * added up from the threads. Token counts go through `formatTokenCount`, while the number of
 * threads is printed in full. The thread of the coordinator gets an extra label below its title.
 */
export function HubUsageTab({ usage }: { usage: ProjectSettingsData['contextUsage'] }) {
  const t = useT()
  // `as const` makes each entry a pair of caption and figure. The caption is also the React key
  // below, so two entries mustn't have the same translated caption.
  const figures = [
    [t('Total tokens'), formatTokenCount(usage.totalTokens)],
    [t('Input'), formatTokenCount(usage.inputTokens)],
    [t('Threads'), String(usage.threads.length)],
  ] as const
  // With no threads, the first card still appears and shows 0 for them, but the second is left
  // out, as it would be an empty box.
  return (
    <>
      <ChoiceCard>
        <View style={styles.figures}>
          {figures.map(([caption, figure]) => (
            <View key={caption} style={styles.figure}>
              <AppText variant="title" tone="ink" style={tabularNums}>
                {figure}
              </AppText>
              <AppText variant="caption" tone="inkSecondary">
                {caption}
              </AppText>
            </View>
          ))}
        </View>
      </ChoiceCard>
      {usage.threads.length > 0 && (
        <ChoiceCard>
          {usage.threads.map(({ threadId, title, totalTokens, isCoordinator }) => (
            <View key={threadId} style={TWO_LINE_ROW_STYLE}>
              <View style={{ flex: 1, gap: 2 }}>
                <AppText tone="ink" numberOfLines={1}>
                  {title}
                </AppText>
                {isCoordinator && (
                  <AppText variant="captionMedium" tone="accent">
                    {t('Project chat')}
                  </AppText>
                )}
              </View>
              <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
                {formatTokenCount(totalTokens)}
              </AppText>
            </View>
          ))}
        </ChoiceCard>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  figures: { flexDirection: 'row', paddingVertical: space.xl, paddingHorizontal: space.md },
  figure: { flex: 1, alignItems: 'center', gap: 2 },
})
