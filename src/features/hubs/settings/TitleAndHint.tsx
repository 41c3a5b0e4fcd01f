// Title of a settings row, with an explanation below.
import { View } from 'react-native'
import type { AccessibilityValueProps } from '@/ui/accessibilityValue'
import { AppText } from '@/ui/text/AppText'

interface TitleAndHintProps {
  title: string
  hint?: string
  /** The result of `useAccessibilityValue` for the hint. Only needed in rows that can be pressed. */
  hintAccessibilityValue?: AccessibilityValueProps
  /** Cuts off both texts after one line. For names and paths, which can be long. */
  isSingleLine?: boolean
}

export function TitleAndHint({
  title,
  hint,
  hintAccessibilityValue,
  isSingleLine = false,
}: TitleAndHintProps) {
  const lineProps = isSingleLine ? { numberOfLines: 1 } : {}
  return (
    <View style={{ flex: 1, gap: 2 }}>
      <AppText tone="ink" {...lineProps}>
        {title}
      </AppText>
      {hint ? (
        <AppText
          {...hintAccessibilityValue?.valueProps}
          variant="secondary"
          tone="inkSecondary"
          {...lineProps}
        >
          {hint}
        </AppText>
      ) : null}
    </View>
  )
}

export const TWO_LINE_ROW_STYLE = {
  flexDirection: 'row',
  alignItems: 'center',
  gap: 12,
  minHeight: 62,
  paddingHorizontal: 16,
  paddingVertical: 12,
} as const
