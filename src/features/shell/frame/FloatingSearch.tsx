// The search field that floats over the end of a page.
import { StyleSheet } from 'react-native'
import { SearchField } from '@/ui/search/SearchField'
import { sizes, space, themedStyles } from '@/ui/theme/theme'
import { PageDock } from './PageDock'
import { useSessionInsets } from './sessionLayout'

/** What it covers of the page: the last row must be able to scroll clear of it. */
export const SEARCH_BAND = sizes.touch + 2 * space.md
const FADE = 12

interface FloatingSearchProps {
  value: string
  onChangeText: (text: string) => void
  /** What can be looked for; it is also what screen readers call the field. */
  placeholder: string
  /** The page's ground. Default "paper". */
  ground?: 'paper' | 'sheet'
}

export function FloatingSearch({ value, onChangeText, placeholder, ground = 'paper' }: FloatingSearchProps) {
  const styles = useStyles()
  const { dockBottom } = useSessionInsets()
  const solid = dockBottom + SEARCH_BAND
  return (
    <PageDock height={solid + FADE} solid={solid} below={dockBottom + space.md} ground={ground}>
      <SearchField value={value} onChangeText={onChangeText} placeholder={placeholder} style={styles.field} />
    </PageDock>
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
