// The screen of a phone that isn't paired yet: says what the app does, and offers the ways to connect.
import { useState } from 'react'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { type TextKey, useT } from '@/i18n'
import Animated, { FadeIn, FadeInDown, ReduceMotion } from '@/platform/motion'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { Collapsible } from '@/ui/collapse/Collapsible'
import { LiquidView } from '@/ui/glass/LiquidView'
import { ScrollView } from '@/ui/lists/ScrollView'
import { openPhonePermissions } from '@/ui/settings/phonePermissionSettings'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { EASE_SNAP, useReduceMotion } from '@/ui/theme/animationTimings'
import { motion, sizes, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * A new method also needs a label in METHOD_LABELS, which the compiler demands, and a place in
 * SIGN_IN_METHODS, which it doesn't. Without that place, the method isn't offered on the screen.
 */
export type SignInMethod = 'scan' | 'paste'

/** The first method gets a large button, the others a small link. */
export const SIGN_IN_METHODS: readonly [SignInMethod, ...SignInMethod[]] = ['scan', 'paste']

/**
 * Holds translation keys, not finished texts, so the label is looked up when the screen renders.
 */
const METHOD_LABELS: Record<SignInMethod, TextKey> = {
  scan: 'Scan the code',
  paste: 'Paste a link instead',
}

export interface WelcomeProps {
  /**
   * Shown as it is, without translation. Null and an empty text both show nothing.
   */
  error: string | null
  /**
   * Shows the progress row, disables the large buttons and hides the link to the phone
   * permissions. The links for the other methods and for going back can still be pressed.
   */
  working: boolean
  /** Whether the phone is signing out, not pairing. Default false. */
  isSigningOut?: boolean
  /**
   * Receives the chosen method. This screen starts nothing itself, so the caller has to open the
   * scanner or the paste sheet.
   */
  onStart: (method: SignInMethod) => void
  /** Set while a sign-out hasn't finished. */
  onRetrySignOut?: () => void
  /** Set if there is a workspace to return to. */
  onCancel?: () => void
  /** Whether the workspace to which `onCancel` returns still shows saved chats. Default false. */
  hasChats?: boolean
}

export function Welcome(props: WelcomeProps) {
  // Some props matter only together: hasChats just changes the label of the link that onCancel
  // brings, and the sign-out text appears only while working is true.
  const { error, working, isSigningOut = false, onStart, onRetrySignOut, onCancel, hasChats = false } = props
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const insets = useSafeAreaInsets()
  const entrance = useEntrance()
  // The list's type requires at least one entry, so the first is never undefined. With the present
  // list, primary is 'scan' and others is ['paste'].
  const [primary, ...others] = SIGN_IN_METHODS
  // During a running sign-out with a retry callback, the row reads "Signing out…", the retry
  // button shows a spinner at full opacity, and the scan button is dimmed. If the sign-out stops
  // with an error, both buttons can be pressed again and the message stands above them.
  return (
    <ScrollView
      style={styles.screen}
      contentContainerStyle={[
        styles.page,
        { paddingTop: insets.top + 24, paddingBottom: insets.bottom + 12 },
      ]}
      alwaysBounceVertical={false}
    >
      <Animated.View entering={entrance.brand} style={styles.brand}>
        <TarnMark size={72} />
        <View style={styles.tagline}>
          <AppText variant="pageTitle" tone="ink" accessibilityRole="header" style={styles.centered}>
            {t("Your computer's AI agents, on your phone.")}
          </AppText>
          <AppText variant="secondary" tone="inkSecondary" style={styles.centered}>
            {t('Scan the pairing code on your computer to get started.')}
          </AppText>
        </View>
      </Animated.View>
      <Animated.View entering={entrance.actions} style={styles.actions}>
        {working && (
          <View style={styles.working}>
            <ActivityIndicator size="small" color={colors.ink} />
            <AppText>{isSigningOut ? t('Signing out…') : t('Connecting…')}</AppText>
          </View>
        )}
        <LoginError message={error} />
        {onRetrySignOut && (
          <LoginButton
            label={t('Retry sign-out')}
            onPress={onRetrySignOut}
            disabled={working}
            busy={isSigningOut}
          />
        )}
        <LoginButton
          primary
          label={t(METHOD_LABELS[primary])}
          disabled={working}
          onPress={() => onStart(primary)}
        />
        <CodeHelp />
        {others.map(method => (
          <LoginLink key={method} label={t(METHOD_LABELS[method])} onPress={() => onStart(method)} />
        ))}
        {!working && <LoginLink label={t('Phone permissions')} onPress={openPhonePermissions} />}
        {onCancel && <LoginLink label={t(hasChats ? 'Back to saved chats' : 'Back')} onPress={onCancel} />}
      </Animated.View>
    </ScrollView>
  )
}

/**
 * Gives the entering animations for the two blocks of the page.
 */
function useEntrance() {
  if (useReduceMotion()) {
    // This fade is already the gentle variant for people who want less motion, so it is exempted
    // from the reduced-motion setting, which could otherwise suppress it.
    const fade = FadeIn.duration(motion.reduceMotionFade).reduceMotion(ReduceMotion.Never)
    // Both blocks share one fade without delay or movement, so they appear together.
    return { brand: fade, actions: fade }
  }
  // EASE_SNAP can be missing, and then the animation keeps its own default easing. The type
  // parameter hands back the same animation type that came in.
  const eased = <T extends FadeIn | FadeInDown>(animation: T) =>
    EASE_SNAP ? animation.easing(EASE_SNAP) : animation
  // The brand fades in first. The actions begin after the delay and slide as well, so the whole
  // entrance lasts the delay plus one sheet duration.
  return {
    brand: eased(FadeIn.duration(motion.sheet)),
    actions: eased(FadeInDown.duration(motion.sheet).delay(motion.appear)),
  }
}

function CodeHelp() {
  const t = useT()
  const styles = useStyles()
  // Kept here and not in the screen, so opening the help doesn't render the rest of the page
  // again. It starts closed each time the screen mounts.
  const [expanded, setExpanded] = useState(false)
  return (
    <View>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded }}
        onPress={() => setExpanded(!expanded)}
        style={styles.help}
      >
        <AppText variant="uiMedium" tone="accent">
          {t('Where is the code?')}
        </AppText>
      </Pressable>
      <Collapsible open={expanded}>
        <AppText variant="secondary" tone="inkSecondary" style={styles.centered}>
          {t('On your computer, open Settings in Tarn and go to Connections.')}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary" style={[styles.centered, styles.secondHint]}>
          {t('Choose Pair a device, then Create one-time pairing code.')}
        </AppText>
      </Collapsible>
    </View>
  )
}

interface LoginButtonProps {
  label: string
  onPress: () => void
  primary?: boolean
  disabled?: boolean
  /**
   * Replaces the label with a spinner and blocks presses, even if disabled is false.
   */
  busy?: boolean
}

/**
 * Disabled alone dims the button to 0.45. Disabled and busy together leave it at full opacity, so
 * the spinner stays easy to see. The accessibility label keeps the button's name while the spinner
 * hides the text.
 */
export function LoginButton({
  label,
  onPress,
  primary = false,
  disabled = false,
  busy = false,
}: LoginButtonProps) {
  const styles = useStyles()
  const colors = useColors()
  // Serves both as the tone of the text and as a key of the theme colors for the spinner, so a new
  // value has to exist in both.
  const tone = primary ? 'inverse' : 'content'
  return (
    <LiquidView
      accessibilityLabel={label}
      onPress={onPress}
      disabled={disabled || busy}
      tintColor={primary ? colors.inverseSurface : undefined}
      style={disabled && !busy ? styles.dimmed : undefined}
      innerStyle={styles.button}
    >
      {busy ? (
        <ActivityIndicator size="small" color={colors[tone]} />
      ) : (
        <AppText variant="uiMedium" tone={tone}>
          {label}
        </AppText>
      )}
    </LiquidView>
  )
}

/**
 * Has no disabled state. A caller that must prevent a press leaves the link out, as the screen
 * does with the phone permissions while it is working.
 */
export function LoginLink({ label, onPress }: { label: string; onPress: () => void }) {
  const styles = useStyles()
  return (
    <Pressable accessibilityRole="button" hitSlop={8} onPress={onPress} style={styles.link}>
      <AppText variant="secondary" tone="muted">
        {label}
      </AppText>
    </Pressable>
  )
}

export function LoginError({ message }: { message: string | null }) {
  const styles = useStyles()
  if (!message) return null
  return (
    <AppText variant="secondary" tone="danger" accessibilityRole="alert" style={styles.centered}>
      {message}
    </AppText>
  )
}

const useStyles = themedStyles(colors => ({
  screen: { flex: 1, backgroundColor: colors.paper },
  // As tall as the screen, or taller in landscape and with large text.
  page: { flexGrow: 1, gap: 16, paddingHorizontal: 24 },
  brand: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 28 },
  tagline: { maxWidth: 300, gap: 10 },
  centered: CENTERED_TEXT,
  actions: { gap: 8, width: '100%', maxWidth: 480, alignSelf: 'center' },
  working: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: sizes.touch,
  },
  help: { minHeight: sizes.touch, alignItems: 'center', justifyContent: 'center' },
  secondHint: { marginTop: 4, marginBottom: 8 },
  button: { minHeight: sizes.touch + 8, paddingVertical: 14 },
  dimmed: { opacity: 0.45 },
  link: { minHeight: sizes.touch, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 12 },
}))
