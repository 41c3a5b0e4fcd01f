// The round glass button in a header that opens a list of actions.
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { centeredSquareStyle, sizes, useColors } from '@/ui/theme/theme'
import { ChoiceMenu, type ChoiceMenuProps } from './ChoiceMenu'

interface GlassMenuProps extends Omit<ChoiceMenuProps, 'children'> {
  /** Default "more". */
  icon?: IconName
  /** Default 44. */
  size?: number
  /** Something in the menu is turned on: the icon has the accent color. */
  isTinted?: boolean
}

export function GlassMenu({ icon = 'more', size = sizes.touch, isTinted = false, ...menu }: GlassMenuProps) {
  const { accent } = useColors()
  return (
    <ChoiceMenu {...menu}>
      <LiquidView borderRadius={size / 2} innerStyle={centeredSquareStyle(size)}>
        <Icon name={icon} color={isTinted ? accent : undefined} />
      </LiquidView>
    </ChoiceMenu>
  )
}
