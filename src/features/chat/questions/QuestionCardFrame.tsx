// The card above the composer in which an agent asks the user something.
import type { ReactNode, Ref } from 'react'
import { View } from 'react-native'
import Animated, { FadeIn, FadeOut } from '@/platform/motion'
import { FadingScrollView, type ScrollViewHandle } from '@/ui/consent/FadingScrollView'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'

const FADE_MS = 180

interface QuestionCardFrameProps {
  children: ReactNode
  onTouch?: () => void
  /** The scroll view around the entire card. It scrolls only if the card doesn't fit. */
  ref?: Ref<ScrollViewHandle>
  onResize?: () => void
}

export function QuestionCardFrame({ children, onTouch, ref, onResize }: QuestionCardFrameProps) {
  const styles = useStyles()
  const elevation = useElevation()
  return (
    <Animated.View
      entering={FadeIn.duration(FADE_MS)}
      exiting={FadeOut.duration(FADE_MS)}
      style={[styles.card, elevation.composer]}
      // Called for every touch on the card. Returns false, so that the button or field under the finger still receives
      // the touch.
      onStartShouldSetResponderCapture={() => {
        onTouch?.()
        return false
      }}
    >
      <FadingScrollView
        ref={ref}
        background="popoverSolid"
        style={styles.inside}
        contentStyle={styles.content}
        onResize={onResize}
      >
        {children}
      </FadingScrollView>
    </Animated.View>
  )
}

interface QuestionCardHeadingProps {
  icon: IconName
  /** A small line above the title, such as the name of a connector. */
  identity?: string
  title: string
  /** Default 1. */
  titleLines?: number
  children?: ReactNode
}

export function QuestionCardHeading({
  icon,
  identity,
  title,
  titleLines = 1,
  children,
}: QuestionCardHeadingProps) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View style={styles.heading}>
      <View style={styles.icon}>
        <Icon name={icon} size={sizes.iconSm} color={inkSecondary} />
      </View>
      <View role="alert" aria-live="polite" style={styles.titles}>
        {identity ? (
          <AppText variant="caption" tone="inkSecondary" numberOfLines={1}>
            {identity}
          </AppText>
        ) : null}
        <AppText variant="uiMedium" tone="ink" role="heading" numberOfLines={titleLines}>
          {title}
        </AppText>
      </View>
      {children}
    </View>
  )
}

const ICON_BOX = 28

const useStyles = themedStyles(colors => ({
  card: {
    marginHorizontal: space.lg,
    marginBottom: space.md,
    flexShrink: 1,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  /** Clips the content, but not the card's border and shadow, which lie outside. */
  inside: { overflow: 'hidden', borderRadius: radii.cardGroup - 1, ...RADIUS_CURVE },
  content: { padding: space.lg, gap: space.lg },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  icon: {
    ...centeredSquareStyle(ICON_BOX),
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  titles: { flex: 1, minWidth: 0 },
}))
