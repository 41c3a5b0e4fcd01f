// A list of actions in a bottom sheet.
import { Fragment, type ReactNode } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { panelBoxStyle, space, themedStyles } from '@/ui/theme/theme'
import { MenuRow } from './MenuRow'
import type { ChoiceSection } from './menuSections'

interface ChoiceSheetProps {
  open: boolean
  onClose: () => void
  title: string
  /**
   * Empty sections are skipped. Technical actions aren't filtered here, so the caller has to
   * remove them first, as `ChoiceMenu` does with `stripJargonSections`.
   */
  sections: readonly ChoiceSection[]
  /** Other controls, shown above the actions. */
  above?: ReactNode
  /**
   * Passed on to the header of the `BottomSheet`.
   */
  headerRight?: ReactNode
}

/**
 * Shows each section as a card of its own, below the optional controls. Empty sections are dropped
 * before the cards are built, since each would otherwise leave an empty box and an extra gap. A
 * divider belongs to the row below it: it is indented if that row has an icon, whatever the row
 * above has. All rows share `onClose`, so choosing any action asks the sheet to close before the
 * action runs.
 */
export function ChoiceSheet({ open, onClose, title, sections, above, headerRight }: ChoiceSheetProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={title}
      headerRight={headerRight}
      maxHeight="80%"
      backdropLabel={t('Close menu')}
    >
      <ScrollView
        style={styles.list}
        contentContainerStyle={styles.content}
        showsVerticalScrollIndicator={false}
      >
        {above}
        <LazyRows>
          {sections
            .filter(section => section.length > 0)
            .map((section, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: sections have no name and keep their order
              <View key={index} style={styles.card}>
                <LazyRows>
                  {section.map((item, row) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: two actions may have the same name
                    <Fragment key={row}>
                      {row > 0 && <View style={[styles.divider, item.icon ? styles.pastIcon : null]} />}
                      <MenuRow item={item} onClose={onClose} />
                    </Fragment>
                  ))}
                </LazyRows>
              </View>
            ))}
        </LazyRows>
      </ScrollView>
    </BottomSheet>
  )
}

/**
 * `flexGrow: 0` keeps a short list from stretching beyond its rows. The card clips its content
 * because the rows' pressed background has square corners here. `pastIcon` follows `divider` in
 * the style list, so its left margin of 48 replaces the 16.
 */
const useStyles = themedStyles(colors => ({
  list: { flexGrow: 0 },
  content: { paddingHorizontal: space.xl, paddingTop: space.xs, paddingBottom: space.xl, gap: space.lg },
  card: { overflow: 'hidden', ...panelBoxStyle(colors) },
  divider: { height: 1, marginLeft: 16, marginRight: 16, backgroundColor: colors.hairline },
  pastIcon: { marginLeft: 48 },
}))
