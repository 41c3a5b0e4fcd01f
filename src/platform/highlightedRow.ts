// Props for a row that the user highlights with the arrow keys while typing in a text field. Only browsers need this.
import type { ViewProps } from 'react-native'

export const useHighlightedRowProps = (_isHighlighted: boolean): ViewProps => ({})
