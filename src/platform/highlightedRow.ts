// A row that the arrow keys light while one types on in a field. Phones have no such keys.
import type { ViewProps } from 'react-native'

/** Spread over the row. */
export const useHighlightedRowProps = (_isHighlighted: boolean): ViewProps => ({})
