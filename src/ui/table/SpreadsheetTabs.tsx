// Tabs to switch between the sheets of a workbook.
import { useRef } from 'react'
import { Pressable, type ScrollViewInstance, View } from 'react-native'
import { useT } from '@/i18n'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { haptics } from '../haptics'
import { PRESSED_STYLE } from '../pressedStyle'
import { AppText } from '../text/AppText'
import { radii, space, themedStyles } from '../theme/theme'

interface SpreadsheetTabsProps {
  /**
   * Names may be empty or repeated. An empty one is replaced by its position, so the third sheet
   * is shown as “Sheet 3”.
   */
  sheets: readonly { name: string }[]
  /**
   * Zero-based, and owned by the parent. A press only reports an index through `onSelect`; the
   * highlight moves once the parent passes that index back.
   */
  selected: number
  onSelect: (index: number) => void
}

export function SpreadsheetTabs({ sheets, selected, onSelect }: SpreadsheetTabsProps) {
  const t = useT()
  const styles = useStyles()
  const strip = useRef<ScrollViewInstance>(null)
  return (
    <View style={styles.strip}>
      <ScrollView
        ref={strip}
        horizontal
        role="tablist"
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.tabs}
      >
        <LazyRows>
          {sheets.map(({ name }, index) => {
            const isSelected = index === selected
            return (
              <Pressable
                // biome-ignore lint/suspicious/noArrayIndexKey: sheets can have the same name, and never change their order
                key={index}
                role="tab"
                aria-selected={isSelected}
                // Scroll to the selected tab. At first, it may be outside the visible part of the tab bar.
                onLayout={({ nativeEvent: { layout } }) => {
                  // Every tab reports its layout, but only the selected one may scroll, or the
                  // last one measured would win. With `layout.x` at 300, the bar scrolls to 220,
                  // and at 50 it stays at 0 instead of going to -30. Selecting a tab changes only
                  // colors here, so without a new layout a press doesn't move the bar.
                  if (isSelected)
                    strip.current?.scrollTo({
                      x: Math.max(0, layout.x - VISIBLE_BEFORE_SELECTED),
                      animated: false,
                    })
                }}
                onPress={() => {
                  // This also runs for the tab that is already selected, so `onSelect` has to
                  // accept the current index.
                  haptics.selection()
                  onSelect(index)
                }}
                style={({ pressed }) => [styles.tab, isSelected && styles.selected, pressed && PRESSED_STYLE]}
              >
                <AppText
                  variant="secondary"
                  tone={isSelected ? 'ink' : 'inkSecondary'}
                  style={{ fontWeight: '500' }}
                >
                  {name || t('Sheet {n}', { n: index + 1 })}
                </AppText>
              </Pressable>
            )
          })}
        </LazyRows>
      </ScrollView>
    </View>
  )
}

/** This much space before the selected tab stays visible. */
const VISIBLE_BEFORE_SELECTED = 80

/**
 * The border is part of the strip's height: 46 - 1 leaves 45 for the tabs, which are 32 high and
 * centered in it.
 */
const useStyles = themedStyles(colors => ({
  strip: { height: 46, borderBottomWidth: 1, borderBottomColor: colors.hairline },
  tabs: { alignItems: 'center', gap: space.sm, paddingHorizontal: space.lg },
  tab: { height: 32, justifyContent: 'center', paddingHorizontal: space.lg, borderRadius: radii.pill },
  selected: { backgroundColor: colors.fillSecondary },
}))
