// The header of every pushed settings-style screen: its own back arrow and a title.
import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import Svg, { Path } from 'react-native-svg'
import { useT } from '@/i18n'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

const ARROW = 24

/** Options to merge into a stack screen's own. */
export function androidBackHeader(title: ReactNode) {
  return {
    headerBackVisible: false,
    headerLeft: () => null,
    // A browser would keep room for the missing button.
    headerLeftContainerStyle: { paddingStart: 0 },
    headerTitle: () => <BackHeaderTitle title={title} />,
  }
}

function BackHeaderTitle({ title }: { title: ReactNode }) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.header}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t('Back')}
        onPress={leaveScreen}
        style={({ pressed }) => [styles.back, pressed && PRESSED]}
      >
        <Svg width={ARROW} height={ARROW} viewBox="0 0 24 24" fill="none">
          <Path
            d="M20 12H4m7-7-7 7 7 7"
            stroke={colors.content}
            strokeWidth={1.5}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        </Svg>
      </Pressable>
      {typeof title === 'string' ? (
        <AppText variant="title" numberOfLines={1} style={styles.title}>
          {title}
        </AppText>
      ) : (
        title
      )}
    </View>
  )
}

const useStyles = themedStyles(() => ({
  header: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.xs },
  back: {
    width: sizes.touch,
    height: sizes.touch,
    // The arrow, not its touch area, stands where the page's cards begin.
    marginLeft: (ARROW - sizes.touch) / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { flex: 1, minWidth: 0 },
}))
