// A row that is pressed as a whole. It lights up under the finger, and under a mouse already before that.
import { Pressable, type PressableProps, type StyleProp, type ViewStyle } from 'react-native'
import { useColors } from '@/ui/theme/theme'

export interface RowButtonProps extends Omit<PressableProps, 'style'> {
  style?: StyleProp<ViewStyle>
  /** For rows on a ground of their own. Default "fillHover", which suits any other. */
  highlight?: 'fillHover' | 'fillActive' | 'surface'
}

/** Phones know nothing of a mouse. */
export type PressState = { pressed: boolean; hovered?: boolean }

export function RowButton({ style, highlight = 'fillHover', ...button }: RowButtonProps) {
  const colors = useColors()
  return (
    <Pressable
      {...button}
      style={({ pressed, hovered }: PressState) => [
        style,
        (pressed || hovered) && { backgroundColor: colors[highlight] },
      ]}
    />
  )
}
