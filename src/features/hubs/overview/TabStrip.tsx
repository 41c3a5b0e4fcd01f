// Tabs of a hub's overview, below its header.
import { Pressable, View } from 'react-native'
import { haptics } from '@/ui/haptics'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { centeredColumnStyle, maxContentWidths, radii, sizes, themedStyles } from '@/ui/theme/theme'

/**
 * Draws a row of equally wide tabs and reports which one was pressed. It keeps no selection of its
 * own: the parent passes `selectedTab` and has to change it in `onSelect`, or the mark stays where
 * it was. Each `tab` value is also the React key, so values must be unique within `tabs`.
 */
interface TabStripProps<Tab extends string> {
  tabs: readonly { tab: Tab; label: string }[]
  selectedTab: Tab
  onSelect: (tab: Tab) => void
}

export function TabStrip<Tab extends string>({ tabs, selectedTab, onSelect }: TabStripProps<Tab>) {
  const styles = useStyles()
  return (
    <View role="tablist" style={styles.strip}>
      {tabs.map(({ tab, label }) => {
        const isChosen = tab === selectedTab
        return (
          <Pressable
            key={tab}
            role="tab"
            aria-selected={isChosen}
            onPress={() => {
              // Runs on each press, also on the tab that is already selected, so `onSelect` must
              // cope with an unchanged value.
              haptics.selection()
              onSelect(tab)
            }}
            style={({ pressed }) => [styles.tab, pressed && PRESSED_STYLE]}
          >
            <AppText variant={isChosen ? 'uiMedium' : 'ui'} tone={isChosen ? 'ink' : 'inkSecondary'}>
              {label}
            </AppText>
            {isChosen && <View style={styles.bar} />}
          </Pressable>
        )
      })}
    </View>
  )
}

/**
 * The bar is positioned absolutely, so the label doesn't move when its tab becomes selected.
 */
const useStyles = themedStyles(colors => ({
  strip: { ...centeredColumnStyle(maxContentWidths.page), flexDirection: 'row' },
  tab: { flex: 1, height: sizes.touch, alignItems: 'center', justifyContent: 'center' },
  bar: {
    position: 'absolute',
    bottom: 0,
    width: 28,
    height: 2.5,
    borderRadius: radii.pill,
    backgroundColor: colors.ink,
  },
}))
