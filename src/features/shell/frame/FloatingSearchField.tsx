// Search field that floats above the bottom of a page.
import { StyleSheet } from 'react-native'
import { SearchField } from '@/ui/search/SearchField'
import { sizes, space, themedStyles } from '@/ui/theme/theme'
import { PageBottomDock } from './PageBottomDock'
import { useSessionInsets } from './sessionScreenLayout'

/**
 * Height that the search field covers at the bottom of the page. Add it to the list as padding, so that the field
 * doesn't hide the last row.
 */
export const FLOATING_SEARCH_FIELD_HEIGHT = sizes.touch + 2 * space.md
const FADE_HEIGHT = 12

interface FloatingSearchFieldProps {
  value: string
  onChangeText: (text: string) => void
  /** Also the accessibility label of the field. */
  placeholder: string
  /** Background of the page. Default "paper". */
  background?: 'paper' | 'sheet'
}

export function FloatingSearchField({
  value,
  onChangeText,
  placeholder,
  background = 'paper',
}: FloatingSearchFieldProps) {
  const styles = useStyles()
  const { dockBottom } = useSessionInsets()
  const solid = dockBottom + FLOATING_SEARCH_FIELD_HEIGHT
  return (
    <PageBottomDock
      height={solid + FADE_HEIGHT}
      solid={solid}
      bottomPadding={dockBottom + space.md}
      background={background}
    >
      <SearchField value={value} onChangeText={onChangeText} placeholder={placeholder} style={styles.field} />
    </PageBottomDock>
  )
}

const useStyles = themedStyles(colors => ({
  field: {
    minHeight: sizes.touch,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.surface,
  },
}))
