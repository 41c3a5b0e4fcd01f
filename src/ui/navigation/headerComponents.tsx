// Components for the navigation headers of screens.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactElement, type ReactNode, useContext } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { ScreenErrorBoundary } from '../faults/ScreenErrorBoundary'
import { Icon, type IconName } from '../icons/Icon'
import { AppText } from '../text/AppText'
import {
  centeredSquareStyle,
  space,
  tabularNums,
  themedStyles,
  useColors,
  VIEWER_COLORS,
  weights,
} from '../theme/theme'
import { toggleProps } from '../toggleProps'
import { GradualFade } from './GradualFade'
import { PageWithConnectionNotice } from './PageWithConnectionNotice'

const FADE_HEIGHT = 24

/** Fades out the content under a transparent header, so that the title stays readable. Doesn't blur anything. */
export function HeaderBlur({ color, fadeHeight = FADE_HEIGHT }: { color: string; fadeHeight?: number }) {
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  return <GradualFade edge="top" height={headerHeight + fadeHeight} solid={headerHeight} color={color} />
}

interface SheetScreenOptions {
  /** Set this for stacks with an opaque header. */
  skipHeaderBlur?: boolean
  /** How far the fade reaches below the header. Use 0 if fixed content is right below the header. */
  fadeHeight?: number
}

/** Returns a layout for the screens of a stack. A screen that can't be rendered keeps its header. */
export function sheetScreenLayout(
  color: string,
  { skipHeaderBlur = false, fadeHeight }: SheetScreenOptions = {},
) {
  return ({ children }: { children: ReactElement }) => (
    <PageWithConnectionNotice hasOpaqueHeader={skipHeaderBlur}>
      <ScreenErrorBoundary>{children}</ScreenErrorBoundary>
      {!skipHeaderBlur && <HeaderBlur color={color} fadeHeight={fadeHeight} />}
    </PageWithConnectionNotice>
  )
}

interface CodeHeaderTitleProps {
  name: string
  /** The line below the name. */
  children?: ReactNode
  /** White, for use over images. */
  light?: boolean
}

/** A title with two lines, for files, images and other content from the computer. */
export function CodeHeaderTitle({ name, children, light = false }: CodeHeaderTitleProps) {
  const styles = useStyles()
  const white = light && { color: VIEWER_COLORS.content }
  return (
    <View style={styles.title}>
      <AppText role="heading" numberOfLines={1} style={[styles.name, white]}>
        {name}
      </AppText>
      <AppText variant="caption" tone="muted" numberOfLines={1} style={[tabularNums, white]}>
        {children}
      </AppText>
    </View>
  )
}

interface HeaderButtonProps {
  icon: IconName
  label: string
  onPress: () => void
  /** If this is set, the button is a toggle with this state. */
  on?: boolean
  /** The action of the button is still running. */
  busy?: boolean
  /** White, for use over images. */
  light?: boolean
}

export function HeaderButton({ icon, label, onPress, on, busy = false, light = false }: HeaderButtonProps) {
  const styles = useStyles()
  const { accent, content } = useColors()
  const color = on ? accent : light ? '#ffffff' : content
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      {...toggleProps(on)}
      hitSlop={space.md}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      {busy ? <ActivityIndicator size="small" color={color} /> : <Icon name={icon} color={color} />}
    </Pressable>
  )
}

export function HeaderButtons({ children }: { children: ReactNode }) {
  return <View style={{ flexDirection: 'row', alignItems: 'center', gap: space.xs }}>{children}</View>
}

const useStyles = themedStyles(() => ({
  title: { alignItems: 'center', maxWidth: 220 },
  name: { fontSize: 16, fontWeight: weights.medium },
  button: centeredSquareStyle(36),
  pressed: { opacity: 0.5 },
}))
