// A row that is a single button. Its background is highlighted while the row is pressed or a mouse is over it.
import { Pressable, type PressableProps, type StyleProp, type ViewStyle } from 'react-native'
import { useColors } from '@/ui/theme/theme'

export interface RowButtonProps extends Omit<PressableProps, 'style'> {
  style?: StyleProp<ViewStyle>
  /** Palette color of the highlight. Default "fillHover", which suits rows without a background of their own. */
  highlight?: 'fillHover' | 'fillActive' | 'surface'
}

/** `hovered` is only set in browsers. */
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
