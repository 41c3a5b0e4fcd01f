// How much larger than designed the phone's text size makes words. What is measured for them has to grow as much.
import { useWindowDimensions } from 'react-native'
import { MAX_FONT_SCALE } from '../theme/theme'

export function useFontScale(): number {
  return Math.min(useWindowDimensions().fontScale, MAX_FONT_SCALE)
}
