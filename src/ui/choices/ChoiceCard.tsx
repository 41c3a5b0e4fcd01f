// A card that separates its rows with thin lines.
import { Fragment, isValidElement, type Key, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { useVisibleRows } from '@/ui/lists/LazyRows'
import { panelBoxStyle, radii, space, themedStyles } from '@/ui/theme/theme'

export interface ChoiceCardProps {
  children?: ReactNode
  /** Left inset of the lines. Default 16, the padding of the rows. */
  inset?: number
  /** Makes the card a radio group: only one of its rows can be selected. */
  radio?: boolean
  /** Accessibility label of the radio group. */
  label?: string
  testID?: string
}

export function ChoiceCard({ children, inset = space.xl, radio = false, label, testID }: ChoiceCardProps) {
  const styles = useStyles()
  const rows = useVisibleRows(children)
  const keys = uniqueKeys(rows)
  return (
    <View style={styles.card} testID={testID} {...(radio && { role: 'radiogroup', 'aria-label': label })}>
      {rows.map((row, index) => (
        <Fragment key={keys[index]}>
          {index > 0 && <View style={[styles.divider, { marginLeft: inset }]} />}
          <RowErrorBoundary style={ROW_PADDING}>{row}</RowErrorBoundary>
        </Fragment>
      ))}
    </View>
  )
}

/**
 * Returns the keys of the rows. If several rows have the same key, for example because two apps have the same name, only
 * the first one uses it. Otherwise, React could leave a removed row on the screen.
 */
function uniqueKeys(rows: readonly ReactNode[]): Key[] {
  const usedKeys = new Set<Key>()
  return rows.map((row, index) => {
    const key = isValidElement(row) ? row.key : null
    if (key === null || usedKeys.has(key)) return index
    usedKeys.add(key)
    return key
  })
}

const ROW_PADDING = { paddingHorizontal: space.xl } as const

const useStyles = themedStyles(colors => ({
  card: {
    overflow: 'hidden',
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  divider: {
    height: StyleSheet.hairlineWidth,
    marginRight: space.xl,
    backgroundColor: colors.hairline,
  },
}))
