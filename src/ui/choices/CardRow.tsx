// One row of a card that is too long to be rendered at once. The rows are items of a list, and each one draws its own
// part of the card's border. Lists of files have no border and use `ListCardRow`.
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { RADIUS_CURVE, radii, space, themedStyles } from '@/ui/theme/theme'

interface CardRowProps {
  children: ReactNode
  first: boolean
  last: boolean
  /** Left inset of the line above the row. Default 16, the padding of the row. */
  inset?: number
}

export function CardRow({ children, first, last, inset = space.xl }: CardRowProps) {
  const styles = useStyles()
  return (
    <View style={[styles.row, first && styles.first, last && styles.last]}>
      {!first && <View style={[styles.divider, { marginLeft: inset }]} />}
      {children}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  row: {
    overflow: 'hidden',
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderRightWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.panel,
  },
  first: {
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopLeftRadius: radii.cardGroup,
    borderTopRightRadius: radii.cardGroup,
    ...RADIUS_CURVE,
  },
  last: {
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomLeftRadius: radii.cardGroup,
    borderBottomRightRadius: radii.cardGroup,
    ...RADIUS_CURVE,
  },
  divider: {
    height: StyleSheet.hairlineWidth,
    marginRight: space.xl,
    backgroundColor: colors.hairline,
  },
}))
