// How much the phone's text size setting enlarges text. Sizes that are calculated for text have to be multiplied by
// this factor.
import { useWindowDimensions } from 'react-native'
import { MAX_FONT_SCALE } from '../theme/theme'

export function useFontScale(): number {
  return Math.min(useWindowDimensions().fontScale, MAX_FONT_SCALE)
}
