// Says which parts of the apps list couldn't be loaded. Without this notice, the list would look complete.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { type AppsTab, isSourceOnTab } from '../appListings'
import { noticeText } from '../appWording'
import { useApps, useAppsStore } from '../useApps'

export function UnavailableAppsNotice({ tab }: { tab: AppsTab }) {
  const t = useT()
  const styles = useStyles()
  const store = useAppsStore()
  const { unavailableNotices, loaded, refreshing } = useApps()
  const texts = new Set(unavailableNotices.filter(({ source }) => isSourceOnTab(source, tab)).map(noticeText))
  // If no list is available at all, the apps list itself shows the reason.
  if (!loaded || texts.size === 0) return null
  return (
    <View style={styles.card} role="status">
      <View style={{ flex: 1, gap: space.xs }}>
        <LazyRows>
          {[...texts].map(text => (
            <AppText key={text} variant="secondary" tone="inkSecondary">
              {text}
            </AppText>
          ))}
        </LazyRows>
      </View>
      <PillButton label={t({ en: 'Retry', zh: '重试' })} busy={refreshing} onPress={store.refresh} />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
