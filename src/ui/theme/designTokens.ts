// Design tokens that are the same in every theme. Lengths are in points, durations in milliseconds.
import type { TextStyle, ViewStyle } from 'react-native'
import type { Scheme } from './colorScheme'
import type { Palette } from './palette'

export const weights = { regular: '400', medium: '500', title: '600' } as const

export const typography = {
  pageTitle: { fontSize: 26, lineHeight: 32, fontWeight: weights.title },
  hero: { fontSize: 22, lineHeight: 30, fontWeight: weights.medium },
  heading: { fontSize: 17, lineHeight: 23, fontWeight: weights.medium },
  reply: { fontSize: 16, lineHeight: 24, fontWeight: weights.regular },
  ui: { fontSize: 15.5, lineHeight: 21, fontWeight: weights.regular },
  uiMedium: { fontSize: 15.5, lineHeight: 21, fontWeight: weights.medium },
  secondary: { fontSize: 13.5, lineHeight: 19, fontWeight: weights.regular },
  code: { fontSize: 13, lineHeight: 19, fontWeight: weights.regular },
  caption: { fontSize: 12, lineHeight: 16, fontWeight: weights.regular },
  captionMedium: { fontSize: 12, lineHeight: 16, fontWeight: weights.medium },
  replyHeading: { fontSize: 18, lineHeight: 25, fontWeight: weights.medium },
  replySubheading: { fontSize: 16, lineHeight: 24, fontWeight: weights.medium },
  title: { fontSize: 22, lineHeight: 28, fontWeight: weights.title },
} as const satisfies Record<string, TextStyle>

/** Digits of equal width, so that text doesn't shift when numbers change. */
export const tabularNums: Pick<TextStyle, 'fontVariant'> = { fontVariant: ['tabular-nums'] }

/** All texts pass this as their `maxFontSizeMultiplier`. */
export const MAX_FONT_SCALE = 1.3

export const sizes = {
  /** Minimum side of anything that can be pressed. */
  touch: 44,
  iconButtonVisual: 40,
  icon: 20,
  iconSm: 16,
  iconLg: 24,
  /** Same as `iconSm`. */
  iconSmall: 16,
  row: 48,
  /** Same as `rowTwoLines`. */
  rowTwo: 62,
  rowTwoLines: 62,
  tabBar: 52,
  floatingTabBar: 62,
  tabPillWidth: 56,
  tabPillHeight: 38,
  composerRest: 48,
  screenPadding: 16,
  dot: 7,
} as const

/** Maximum widths of content. In wider windows, `centeredColumnStyle` leaves space on both sides. */
export const maxContentWidths = {
  /** For rows with content at both ends. */
  page: 640,
  /** For text that is read line by line. */
  chat: 768,
} as const

export const centeredColumnStyle = (width: number) =>
  ({ width: '100%', maxWidth: width, alignSelf: 'center' }) as const satisfies ViewStyle

/** A square that centers its content. */
export const centeredSquareStyle = (side: number) =>
  ({ width: side, height: side, alignItems: 'center', justifyContent: 'center' }) as const satisfies ViewStyle

export const centeredCircleStyle = (diameter: number) => ({
  ...centeredSquareStyle(diameter),
  borderRadius: diameter / 2,
})

export const space = {
  xxs: 2,
  xs: 4,
  sm: 6,
  md: 8,
  lg: 12,
  xl: 16,
  xxl: 24,
  xxxl: 36,
  screenPadding: 16,
} as const

export const radii = {
  inline: 4,
  row: 8,
  control: 8,
  card: 12,
  cardGroup: 16,
  bubble: 18,
  popover: 22,
  composer: 22,
  sheet: 26,
  pill: 999,
} as const

/** Makes rounded corners smoother on iPhones. Use this together with a corner radius from `radii`. */
export const RADIUS_CURVE = { borderCurve: 'continuous' } as const satisfies ViewStyle

/** The background and border of a panel on a page. */
export const panelBoxStyle = (
  colors: Pick<Palette, 'hairline' | 'panel'>,
  cornerRadius: number = radii.card,
) =>
  ({
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: cornerRadius,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  }) satisfies ViewStyle

export type ElevationLevel = 'flat' | 'composer' | 'popover' | 'sheet'

function shadow(color: string, y: number, blur: number, opacity: number, level: number): ViewStyle {
  return {
    shadowColor: color,
    shadowOffset: { width: 0, height: y },
    shadowRadius: blur,
    shadowOpacity: opacity,
    elevation: level,
  }
}

const LIGHT_BORDER = { borderWidth: 1, borderColor: 'rgba(20, 20, 19, 0.07)' }
const DARK_BORDER = { borderWidth: 1, borderColor: 'rgba(240, 239, 236, 0.08)' }

/** Shadow and border styles. The shadow of a sheet falls upwards. */
export const elevation: Record<Scheme, Record<ElevationLevel, ViewStyle>> = {
  light: {
    flat: { ...shadow('#141413', 0, 0, 0, 0), ...LIGHT_BORDER },
    composer: { ...shadow('#141413', 2, 10, 0.06, 3), ...LIGHT_BORDER },
    popover: { ...shadow('#141413', 8, 24, 0.12, 10), ...LIGHT_BORDER },
    sheet: shadow('#141413', -4, 24, 0.1, 16),
  },
  dark: {
    flat: { ...shadow('#000000', 0, 0, 0, 0), ...DARK_BORDER },
    composer: { ...shadow('#000000', 2, 10, 0.24, 4), ...DARK_BORDER },
    popover: {
      ...shadow('#000000', 10, 28, 0.42, 12),
      borderWidth: 1,
      borderColor: 'rgba(255, 255, 255, 0.1)',
    },
    sheet: shadow('#000000', -6, 28, 0.45, 16),
  },
}

export const motion = {
  press: 60,
  appear: 120,
  popoverEnter: 140,
  popoverExit: 110,
  tabSwitch: 140,
  content: 200,
  composer: 220,
  expand: 220,
  sheet: 300,
  /** Replaces every movement while motion is reduced. */
  reduceMotionFade: 120,
  snap: [0.32, 0.72, 0, 1],
  easeOut: [0, 0, 0.2, 1],
  sheetSpring: { damping: 32, stiffness: 320, mass: 1, overshootClamping: true },
  drawerSpring: { stiffness: 1000, damping: 500, mass: 3, overshootClamping: true },
  /** Pressed surfaces never shrink below this scale. */
  cardPressScale: 0.985,
} as const
