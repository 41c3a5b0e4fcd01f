// Text in one of the named styles, which follows the phone's text size as far as the layouts allow.
import type { ReactNode } from 'react'
import { Text, type TextProps } from 'react-native'
import { visibleName } from '@/i18n/visibleText'
import { MAX_FONT_SCALE, type Palette, typography, useColors } from '../theme/theme'
import { textColor } from './textColor'

export interface AppTextProps extends TextProps {
  /** Default "ui". */
  variant?: keyof typeof typography
  /** A role of the palette; default "content". */
  tone?: keyof Palette
}

export function AppText({ variant = 'ui', tone = 'content', style, children, ...rest }: AppTextProps) {
  const colors = useColors()
  return (
    <Text
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      style={[typography[variant], { color: textColor(colors, tone) }, style]}
    >
      {rest.numberOfLines === undefined ? children : named(children)}
    </Text>
  )
}

/** What is held to some lines mostly names something, and the name may come from anywhere. */
function named(children: ReactNode): ReactNode {
  if (typeof children === 'string') return visibleName(children)
  return Array.isArray(children)
    ? children.map(child => (typeof child === 'string' ? visibleName(child) : child))
    : children
}
