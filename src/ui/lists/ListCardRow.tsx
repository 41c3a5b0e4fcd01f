// A row of a long list of files that looks like one card. The list only renders visible rows, so each row draws its own
// part of the card. `CardRow` is the same for cards with a border.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RADIUS_CURVE, radii, themedStyles } from '../theme/theme'

export interface RowPositionInCard {
  first: boolean
  last: boolean
}

interface ListCardRowProps extends RowPositionInCard {
  /** Left inset of the line above this row. If it isn't set, there is no line. */
  dividerInset?: number
  children: ReactNode
}

export function ListCardRow({ first, last, dividerInset, children }: ListCardRowProps) {
  const styles = useStyles()
  return (
    <View style={[styles.part, first && styles.top, last && styles.end]}>
      {dividerInset !== undefined && <View style={[styles.line, { left: dividerInset }]} />}
      {children}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  part: { overflow: 'hidden', backgroundColor: colors.listCard },
  top: { borderTopLeftRadius: radii.cardGroup, borderTopRightRadius: radii.cardGroup, ...RADIUS_CURVE },
  end: { borderBottomLeftRadius: radii.cardGroup, borderBottomRightRadius: radii.cardGroup, ...RADIUS_CURVE },
  line: { position: 'absolute', top: 0, right: 0, height: 1, backgroundColor: colors.listDivider },
}))
