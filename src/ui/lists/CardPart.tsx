// A card around the rows of a long list: only the rows in sight are there, so each draws its own part of it.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RADIUS_CURVE, radii, themedStyles } from '../theme/theme'

export interface CardPlace {
  first: boolean
  last: boolean
}

interface CardPartProps extends CardPlace {
  /** Where the line above this part begins. Left out, there is none. */
  lineFrom?: number
  children: ReactNode
}

export function CardPart({ first, last, lineFrom, children }: CardPartProps) {
  const styles = useStyles()
  return (
    <View style={[styles.part, first && styles.top, last && styles.end]}>
      {lineFrom !== undefined && <View style={[styles.line, { left: lineFrom }]} />}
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
