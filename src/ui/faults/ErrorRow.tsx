// Shown in place of a list item that can't be rendered.
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'
import { AppText } from '../text/AppText'
import { sizes, space } from '../theme/theme'
import { ErrorBoundary, type ErrorBoundaryProps } from './ErrorBoundary'

interface ErrorRowProps {
  onRetry: () => void
  /** Set this to give the error the same margins as the neighboring rows. */
  style?: StyleProp<ViewStyle>
}

export function ErrorRow({ onRetry, style }: ErrorRowProps) {
  const t = useT()
  return (
    <View style={[ROW, style]}>
      <AppText variant="secondary" tone="inkSecondary" style={{ flexShrink: 1 }}>
        {t('Couldn’t display this.')}
      </AppText>
      <PillButton variant="link" label={t('Try again')} onPress={onRetry} />
    </View>
  )
}

/** Use this around each row of a list whose data comes from outside the app. */
export function RowErrorBoundary({
  children,
  style,
}: Pick<ErrorBoundaryProps, 'children'> & Pick<ErrorRowProps, 'style'>) {
  return (
    <ErrorBoundary fallback={retry => <ErrorRow onRetry={retry} style={style} />}>{children}</ErrorBoundary>
  )
}

const ROW = {
  flexDirection: 'row',
  flexWrap: 'wrap',
  alignItems: 'center',
  columnGap: space.md,
  minHeight: sizes.touch,
} as const
