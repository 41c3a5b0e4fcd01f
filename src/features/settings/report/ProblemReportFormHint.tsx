// Note with an icon in a problem report, for example about privacy.
import { View } from 'react-native'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Places an icon beside a wrapping text in a filled card. The text has flex: 1, so it takes the
 * width left by the icon and breaks into lines there instead of running past the edge. Children
 * must be a plain string.
 */
export function ProblemReportFormHint({ icon, children }: { icon: IconName; children: string }) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.notice}>
      <Icon name={icon} size={sizes.icon} color={inkSecondary} />
      <AppText variant="secondary" tone="inkSecondary" style={{ flex: 1 }}>
        {children}
      </AppText>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  notice: {
    flexDirection: 'row',
    gap: space.lg,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
