// The card around rows of one kind, with hairlines between them.
import { Fragment, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { useVisibleRows } from '@/ui/lists/Rows'
import { panelBoxStyle, radii, space, themedStyles } from '@/ui/theme/theme'

export interface ChoiceCardProps {
  children?: ReactNode
  /** Where the hairlines begin. Default 16, as the rows do. */
  inset?: number
  /** Its rows exclude each other. */
  radio?: boolean
  /** Read before the rows of a radio card. */
  label?: string
  testID?: string
}

export function ChoiceCard({ children, inset = space.xl, radio = false, label, testID }: ChoiceCardProps) {
  const styles = useStyles()
  const rows = useVisibleRows(children)
  return (
    <View style={styles.card} testID={testID} {...(radio && { role: 'radiogroup', 'aria-label': label })}>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows carry their own keys
        <Fragment key={index}>
          {index > 0 && <View style={[styles.divider, { marginLeft: inset }]} />}
          <RowErrorBoundary style={ROW_PADDING}>{row}</RowErrorBoundary>
        </Fragment>
      ))}
    </View>
  )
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
