// Text in one of the named styles, which follows the phone's text size as far as the layouts allow.
import { Children, type ReactNode } from 'react'
import { Text, type TextProps } from 'react-native'
import { visibleName } from '@/i18n/visibleText'
import { MAX_FONT_SCALE, type Palette, typography, useColors } from '../theme/theme'
import { quickToDraw } from './quickToDraw'
import { textColor } from './textColor'

export interface AppTextProps extends TextProps {
  /** Default "ui". */
  variant?: keyof typeof typography
  /** A role of the palette; default "content". */
  tone?: keyof Palette
}

export function AppText({ variant = 'ui', tone = 'content', style, children, ...rest }: AppTextProps) {
  const colors = useColors()
  const shown = rest.numberOfLines === undefined ? children : named(children, rest.numberOfLines)
  return (
    <Text
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      style={[typography[variant], { color: textColor(colors, tone) }, style]}
    >
      {typeof shown === 'string' ? quickToDraw(shown) : shown}
    </Text>
  )
}

/** What is held to some lines mostly names something, and the name may come from anywhere. */
function named(children: ReactNode, lines: number): ReactNode {
  if (Array.isArray(children)) return Children.map(children, child => named(child, lines))
  if (typeof children !== 'string') return children
  // A phone ends the only line where the name's first one ends.
  const text = lines === 1 ? children.replaceAll('\n', ' ') : children
  // What is cut away needs no marks, and may be long.
  const end = lines * WIDEST_LINE
  return visibleName(text.slice(0, end)) + text.slice(end)
}

/** Far more characters than one holds. */
const WIDEST_LINE = 300
