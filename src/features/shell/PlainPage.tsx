// A page that has nothing to show: it says so and leads home.
import { Link } from 'expo-router'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { sizes, space, themedStyles } from '@/ui/theme/theme'

/**
 * The link uses `dismissTo`, so it goes back to a home page that is already in the stack instead
 * of pushing another one on top. With `asChild`, the text itself becomes the pressable link,
 * without a wrapper around it.
 */
export function PlainPage({ title, detail }: { title: string; detail?: string }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.page}>
      <AppText variant="title" tone="ink" accessibilityRole="header" style={styles.centered}>
        {title}
      </AppText>
      {detail && <AppText tone="inkSecondary">{detail}</AppText>}
      <Link href="/" dismissTo asChild>
        <AppText tone="accent" style={styles.home}>
          {t('Home')}
        </AppText>
      </Link>
    </View>
  )
}

/**
 * `minHeight` keeps the home link at least `sizes.touch` high, however small its text is.
 */
const useStyles = themedStyles(colors => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    padding: space.xl,
    backgroundColor: colors.paper,
  },
  centered: CENTERED_TEXT,
  home: { minHeight: sizes.touch, padding: space.md },
}))
