// Explains in simple words why a chat couldn't continue. The original error message can be expanded.
import { useState } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useT } from '@/i18n'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import {
  centeredCircleStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'

/**
 * Turns a raw error message into a title, an explanation and, if there are any, technical details
 * and advice on switching accounts. `sessionErrorContent` decides which of these exist, and the
 * sheet shows only what it returns. Badge, title and button stay in place, while everything
 * between them scrolls. The caller owns whether the sheet is open, and the component itself only
 * remembers whose details are expanded.
 */
interface SessionErrorSheetProps {
  /** The original error message from the computer. */
  message: string
  isPresented: boolean
  onDismiss: () => void
}

export function SessionErrorSheet({ message, isPresented, onDismiss }: SessionErrorSheetProps) {
  const t = useT()
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  // Limits the scrolling part to 38% of the window's height, but never to less than 140. A window
  // 800 high gives 304. One 300 high would give 114, so 140 applies.
  const window = useWindowDimensions()
  // The error message whose details are expanded. If another error is shown, its details are collapsed at first.
  const [expandedMessage, setExpandedMessage] = useState<string>()
  // `recovery` decides two things at once: the lock in the badge instead of the chat icon, and the
  // block about switching accounts at the end.
  const content = sessionErrorContent(message)
  // Comparing messages instead of storing a boolean means that a new error needs no reset. If A is
  // expanded and B arrives, B is collapsed at once, without an effect. If A comes back before B is
  // expanded, its details are open again. Closing the sheet doesn't clear this either, as long as
  // the component stays mounted.
  const showsDetails = expandedMessage === message
  return (
    <BottomSheet
      open={isPresented}
      onClose={onDismiss}
      maxHeight="78%"
      keyboardAware={false}
      testID="session-error-sheet"
    >
      <View style={styles.sheet}>
        <View style={styles.badge}>
          <Icon name={content.recovery ? 'lock' : 'chat'} size={30} color={accent} />
        </View>
        <AppText variant="title" role="heading" style={styles.centered}>
          {content.title}
        </AppText>
        <ScrollView
          nestedScrollEnabled
          style={[styles.details, { maxHeight: Math.max(140, Math.round(0.38 * window.height)) }]}
          contentContainerStyle={styles.detailsContent}
        >
          <AppText variant="reply" tone="inkSecondary" selectable style={styles.centered}>
            {content.message}
          </AppText>
          {content.technical && (
            <Pressable
              role="button"
              aria-expanded={showsDetails}
              hitSlop={space.lg}
              onPress={() => setExpandedMessage(showsDetails ? undefined : message)}
            >
              <AppText variant="uiMedium" tone="accent" style={styles.centered}>
                {showsDetails ? t('Hide details') : t('Show details')}
              </AppText>
            </Pressable>
          )}
          {content.technical && showsDetails && (
            <AppText variant="caption" tone="inkSecondary" selectable style={styles.technical}>
              {content.technical}
            </AppText>
          )}
          {content.recovery && (
            <View style={styles.recovery}>
              <Icon name="computer" size={sizes.icon} color={inkSecondary} />
              <View style={{ flex: 1, gap: space.xxs }}>
                <AppText variant="uiMedium">{t('Switch accounts')}</AppText>
                <AppText variant="secondary" tone="inkSecondary">
                  {content.recovery}
                </AppText>
              </View>
            </View>
          )}
        </ScrollView>
        <View style={styles.button}>
          <LiquidView onPress={onDismiss} accessibilityLabel={t('Got it')} innerStyle={styles.buttonFace}>
            <AppText variant="heading">{t('Got it')}</AppText>
          </LiquidView>
        </View>
      </View>
    </BottomSheet>
  )
}

/**
 * The diameter of the circle, which leaves 21 on each side of the icon of 30.
 */
const BADGE_SIZE = 72

/**
 * `flexShrink` lets the column give way when the sheet reaches its maximum of 78%. `flexGrow: 0`
 * keeps the scrolling part as high as its content, so that a short explanation leaves no gap above
 * the button.
 */
const useStyles = themedStyles(colors => ({
  sheet: {
    flexShrink: 1,
    alignItems: 'center',
    gap: space.xl,
    paddingHorizontal: space.xxl,
    paddingTop: space.xl,
    paddingBottom: space.xl,
  },
  badge: {
    ...centeredCircleStyle(BADGE_SIZE),
    borderWidth: 1,
    borderColor: withAlpha(colors.accent, 0.24),
    backgroundColor: withAlpha(colors.accent, 0.1),
  },
  centered: { textAlign: 'center' },
  details: { alignSelf: 'stretch', flexGrow: 0 },
  detailsContent: { gap: space.xxl, paddingBottom: space.xs },
  technical: {
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
    fontFamily: MONO_FONT,
  },
  recovery: {
    flexDirection: 'row',
    gap: space.lg,
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  button: { alignSelf: 'stretch' },
  buttonFace: { minHeight: 50 },
}))
