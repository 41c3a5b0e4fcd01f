// The app's logo: a coral paper pinwheel.
import { Image, type ImageStyle, type StyleProp, View, type ViewStyle } from 'react-native'
import { useT } from '@/i18n'
import { Path, Svg } from '@/platform/svg'
import {
  TARN_BRAND_CORAL,
  TARN_BRAND_CORAL_FOLD,
  TARN_LOGO_FOLD_PATHS,
  TARN_LOGO_PATH,
  TARN_LOGO_VIEW_BOX,
} from '../theme/logoAndTarnbotFaces'
import tarnLogoBitmap from './tarn-mark.png'

/** The logo as a bitmap, for image views. */
export const TARN_MARK = tarnLogoBitmap

interface TarnMarkProps {
  /** Default 28. */
  size?: number
  dimmed?: boolean
  /** Draws the blades in this single color, without folds. */
  color?: string
  style?: StyleProp<ViewStyle>
}

export function TarnMark({ size = 28, dimmed = false, color, style }: TarnMarkProps) {
  const t = useT()
  const box = [
    { width: size, height: size, alignItems: 'center', justifyContent: 'center' } as const,
    dimmed && { opacity: 0.85 },
    style,
  ]
  const accessibilityProps = {
    accessible: true,
    'aria-label': t('Tarn'),
    accessibilityIgnoresInvertColors: true,
  }
  // Phone builds without the SVG library show the bitmap.
  if (!Svg || !Path) {
    return (
      <Image
        source={TARN_MARK}
        resizeMode="contain"
        style={box as StyleProp<ImageStyle>}
        {...accessibilityProps}
      />
    )
  }
  return (
    <View role="img" style={box} {...accessibilityProps}>
      <Svg width={size} height={size} viewBox={TARN_LOGO_VIEW_BOX} fill="none">
        <Path d={TARN_LOGO_PATH} fill={color ?? TARN_BRAND_CORAL} />
        {!color && TARN_LOGO_FOLD_PATHS.map(d => <Path key={d} d={d} fill={TARN_BRAND_CORAL_FOLD} />)}
      </Svg>
    </View>
  )
}
