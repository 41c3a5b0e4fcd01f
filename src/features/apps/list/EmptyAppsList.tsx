// Shown while the apps list has no rows, because it is loading, has failed to load, or is empty.
import { View } from 'react-native'
import { t, useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { Skeleton, SkeletonText } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { failureText } from '../appWording'
import { useAppsNavigationActions } from '../useAppsNavigationActions'

/**
 * Fills the list area when there are no rows, with one of three views chosen in a fixed order:
 * placeholder rows while loading, an error card with a retry button, or a short text that depends
 * on whether the user is searching. The last two also offer to add a custom connector, so that
 * this stays possible from an empty list.
 */
interface EmptyAppsListProps {
  loading: boolean
  error: unknown
  isSearching: boolean
  onRetry: () => void
}

export function EmptyAppsList({ loading, error, isSearching, onRetry }: EmptyAppsListProps) {
  const t = useT()
  const styles = useStyles()
  const { openAddConnector } = useAppsNavigationActions()
  // Tested before the error, so that loading again shows the placeholders even if the last error
  // is still set.
  if (loading) return <LoadingRows />
  const addConnectorButton = (
    <PillButton
      variant="link"
      label={t({ en: 'Add custom connector', zh: '添加自定义连接器' })}
      onPress={openAddConnector}
    />
  )
  if (error) {
    return (
      <View style={styles.card}>
        <AppText variant="uiMedium" tone="ink" role="heading">
          {t({ en: "Couldn't load", zh: '加载失败' })}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary" numberOfLines={2} style={CENTERED_TRUNCATED_TEXT}>
          {failureText(error)}
        </AppText>
        <PillButton variant="strong" label={t({ en: 'Retry', zh: '重试' })} onPress={onRetry} />
        {addConnectorButton}
      </View>
    )
  }
  // The screen counts only search text as searching. A filter chip that matches nothing, with an
  // empty search field, therefore gives "Nothing here".
  return (
    <View style={styles.empty}>
      <AppText tone="inkSecondary">
        {isSearching ? t({ en: 'No matches', zh: '无匹配项' }) : t({ en: 'Nothing here', zh: '暂无内容' })}
      </AppText>
      {addConnectorButton}
    </View>
  )
}

const ROWS = [1, 2, 3, 4, 5, 6]

/**
 * The blocks follow the layout of a real row, with a 44 point icon and a 64 point wide button, so
 * that little moves when the items arrive.
 */
function LoadingRows() {
  const styles = useStyles()
  return (
    <View role="progressbar" aria-label={t({ en: 'Loading', zh: '正在加载' })} style={styles.loading}>
      {ROWS.map(row => (
        <View key={row} style={styles.row}>
          <Skeleton width={44} height={44} radius={radii.card} />
          <View style={{ flex: 1 }}>
            <SkeletonText lines={2} lineHeight={13} gap={6} lastLineWidth="74%" />
          </View>
          <Skeleton width={64} height={32} radius={radii.pill} />
        </View>
      ))}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  loading: { gap: space.xl, paddingTop: space.xxl },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  card: {
    alignItems: 'center',
    gap: space.md,
    marginTop: space.xxl,
    padding: space.xxl,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.fillSecondary,
  },
  empty: { alignItems: 'center', gap: space.md, paddingVertical: space.xxxl },
}))
