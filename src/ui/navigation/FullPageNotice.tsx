// A page that has nothing to show. It explains why, and offers buttons for what to do instead.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { AppText } from '../text/AppText'
import { CENTERED_TEXT } from '../text/centeredTextStyles'
import { space, themedStyles } from '../theme/theme'

interface FullPageNoticeProps {
  title: string
  detail?: string
  /** Buttons below the text. */
  children?: ReactNode
}

/**
 * The row for the buttons is there even without children. Its margin and the gap above it still
 * count when the page is centered, so the text then sits slightly above the middle.
 */
export function FullPageNotice({ title, detail, children }: FullPageNoticeProps) {
  const styles = useStyles()
  return (
    <View style={styles.page}>
      <AppText variant="heading" tone="ink" accessibilityRole="header" style={styles.words}>
        {title}
      </AppText>
      {detail && (
        <AppText tone="inkSecondary" style={styles.words}>
          {detail}
        </AppText>
      )}
      <View style={styles.buttons}>{children}</View>
    </View>
  )
}

/**
 * `flex: 1` makes the page fill its parent, which the vertical centering relies on. The text stops
 * growing at 360 on wide windows, and buttons that don't fit side by side wrap onto centered
 * lines.
 */
const useStyles = themedStyles(colors => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    padding: space.xxl,
    backgroundColor: colors.paper,
  },
  words: { ...CENTERED_TEXT, maxWidth: 360 },
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: space.md,
    marginTop: space.lg,
  },
}))
