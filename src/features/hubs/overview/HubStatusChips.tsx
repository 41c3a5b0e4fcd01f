// Status line of a hub, above each tab of its overview: whether the hub is paused, its token usage and its linked
// projects.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { radii, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { formatTokenCount } from '../settings/formatTokenCount'

/**
 * Draws a hub's facts as a wrapping row of small pills, all taken from one `HubOverview` and kept
 * without state of its own. The pause pill appears when `pausedAt` is set, the usage pill is there
 * regardless, and the linked projects follow, one pill per id. `StatusChip` gives them the same
 * look and takes no presses itself, so the usage pill is wrapped in a `RowButton` that calls
 * `onUsage`.
 */
export function HubStatusChips({ hub, onUsage }: { hub: HubOverview; onUsage: () => void }) {
  const t = useT()
  const styles = useStyles()
  const { totalTokens, threads } = hub.contextUsage
  // The number after the dot counts the threads listed in `contextUsage`, so three of them end the
  // text in "· 3". The same string is shown and read out as the button's name.
  const usage = `${formatTokenCount(totalTokens)} tokens · ${threads.length}`
  return (
    <View style={styles.facts}>
      {hub.pausedAt && (
        <StatusChip icon="pause" isWarning>
          {t('Paused')}
        </StatusChip>
      )}
      <RowButton role="button" aria-label={usage} hitSlop={space.sm} onPress={onUsage} style={styles.button}>
        <StatusChip icon="metrics">{usage}</StatusChip>
      </RowButton>
      <LazyRows>
        {hub.linkedProjects.map(({ id, title }) => (
          <StatusChip key={id} icon="branch">
            {title}
          </StatusChip>
        ))}
      </LazyRows>
    </View>
  )
}

/**
 * The text stays on one line and may shrink, while the pill is at most as wide as its row, so a
 * long project title is cut off instead of widening the row.
 */
function StatusChip({
  icon,
  isWarning = false,
  children,
}: {
  icon: IconName
  isWarning?: boolean
  children: ReactNode
}) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={13} color={isWarning ? colors.warning : colors.inkSecondary} />
      <AppText
        variant="caption"
        tone={isWarning ? 'warning' : 'inkSecondary'}
        numberOfLines={1}
        style={[tabularNums, { flexShrink: 1 }]}
      >
        {children}
      </AppText>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  facts: { flexDirection: 'row', flexWrap: 'wrap', gap: space.sm },
  button: { borderRadius: radii.pill },
  fact: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    maxWidth: '100%',
    minHeight: 26,
    paddingHorizontal: space.md,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.pill,
  },
}))
