// Banner under a page's header for connection problems. In chats, it can also show an error of the chat itself.
import { type ReactNode, useMemo, useState } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import type { ScreenChrome } from '@/features/shell/frame/screenChrome'
import { type TextKey, useT } from '@/i18n'
import type { ConnectionLineState } from '@/tarn/pairing/connectionStatus'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { type ConnectionNotice, ConnectionNoticeContext } from '@/ui/navigation/connectionNotice'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, type Palette, sizes, space, typography, useColors } from '@/ui/theme/theme'
import { useConnection } from './useConnection'
import { isComputerUnavailable, useConnectionLine } from './useConnectionLine'

/**
 * Without 'none', `PROBLEM_MESSAGES` needs exactly one entry per problem, so a newly added state
 * fails type checking until it has a message.
 */
type ConnectionProblem = Exclude<ConnectionLineState, 'none'>

/** `color` is absent while the phone is still trying to connect. */
const PROBLEM_MESSAGES: Readonly<Record<ConnectionProblem, { text: TextKey; color?: keyof Palette }>> = {
  connecting: { text: 'Connecting…' },
  reconnecting: { text: 'Reconnecting…' },
  incompatible: { text: 'Update Tarn on your computer to use this phone app.', color: 'danger' },
  unreachable: { text: "Can't reach your computer. Showing what's saved.", color: 'warning' },
  removed: { text: 'This phone was removed from your computer.', color: 'danger' },
}

/**
 * Limits the text and also sets the height reserved in `connectionBannerHeight`, so both change
 * together.
 */
const MAX_LINES = 2

export function ConnectionBanner({ state }: { state: ConnectionProblem }) {
  const t = useT()
  const { openPairing, reconnect } = useConnection()
  const [isReconnecting, setIsReconnecting] = useState(false)
  // A reconnect started here overrides the reported state until it settles. For example,
  // 'unreachable' turns into "Reconnecting…", which has no color and therefore shows the pulsing
  // dot.
  const { text, color } = PROBLEM_MESSAGES[isReconnecting ? 'reconnecting' : state]
  const reconnectNow = () => {
    setIsReconnecting(true)
    // `finally` clears the flag after success and failure alike. If the attempt failed and the
    // state is still 'unreachable', the old message and its button come back.
    void reconnect().finally(() => setIsReconnecting(false))
  }
  // The reconnect button is hidden during an attempt, so a second press can't start another one
  // alongside it.
  return (
    <Banner text={t(text)} color={color}>
      {state === 'removed' && <BannerButton label={t('Pair again')} onPress={openPairing} />}
      {!isReconnecting && (state === 'unreachable' || state === 'incompatible') && (
        <BannerButton label={t('Reconnect now')} onPress={reconnectNow} />
      )}
    </Banner>
  )
}

function BannerButton({ label, onPress }: { label: string; onPress: () => void }) {
  return (
    <Pressable role="button" onPress={onPress} style={styles.action}>
      <AppText variant="secondary" tone="accent">
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * Draws the common layout for connection problems and chat errors. A `color` gives a still dot in
 * that palette color; without one, a muted dot pulses to show that work is going on.
 */
function Banner({ text, color, children }: { text: string; color?: keyof Palette; children?: ReactNode }) {
  const colors = useColors()
  return (
    <View role="alert" style={styles.band}>
      {color ? (
        <View style={[styles.mark, { backgroundColor: colors[color] }]} />
      ) : (
        <PulsingDot color={colors.muted} />
      )}
      <AppText variant="secondary" tone="muted" numberOfLines={MAX_LINES} style={styles.text}>
        {text}
      </AppText>
      {children}
    </View>
  )
}

/**
 * Shows a banner under the header of every page in `children` while the computer is unavailable. Short outages show
 * nothing, so that pages don't shift.
 */
export function ConnectionBannerProvider({ children }: { children: ReactNode }) {
  const state = useConnectionLine()
  const { fontScale } = useWindowDimensions()
  // Memoized so that the context value keeps its identity between renders. Pages that read it are
  // drawn again only when the state or the font scale changes, and null tells them that there is
  // no banner.
  const notice = useMemo<ConnectionNotice | null>(
    () =>
      isComputerUnavailable(state)
        ? { element: <ConnectionBanner state={state} />, height: connectionBannerHeight(fontScale) }
        : null,
    [state, fontScale],
  )
  return <ConnectionNoticeContext value={notice}>{children}</ConnectionNoticeContext>
}

/**
 * Returns the props that add the banner to a chat: `<SessionScreen {...useConnectionBelow()}>`. A connection problem
 * takes precedence over the chat's own `error`.
 */
export function useConnectionBelow(
  error: string | null = null,
  onRetry?: () => void,
): Pick<ScreenChrome, 'below' | 'belowHeight' | 'belowPasses'> {
  const t = useT()
  const state = useConnectionLine()
  const { fontScale } = useWindowDimensions()
  // An empty error string counts as no error. The empty object adds no props to the screen.
  if (state === 'none' && !error) return {}
  // The connection has a problem, but the computer doesn't count as unavailable yet. This case
  // uses the one-line height and sets `belowPasses`. It also comes before the chat's error, which
  // stays hidden meanwhile.
  if (state !== 'none' && !isComputerUnavailable(state)) {
    return {
      below: <ConnectionBanner state={state} />,
      belowHeight: reconnectingBannerHeight(fontScale),
      belowPasses: true,
    }
  }
  // With state 'none', `error` can't be empty here because of the first check, so `?? ''` only
  // satisfies the type. Without `onRetry`, the error appears with no button.
  return {
    below:
      state === 'none' ? (
        <Banner text={error ?? ''} color="danger">
          {onRetry && <BannerButton label={t('Try again')} onPress={onRetry} />}
        </Banner>
      ) : (
        <ConnectionBanner state={state} />
      ),
    belowHeight: connectionBannerHeight(fontScale),
  }
}

/**
 * Reserves room for the full `MAX_LINES`, even if the message needs only one, plus the band's
 * padding above and below. It never goes below the touch size, because the banner may hold a
 * button. If a line were 20 high and `space.xs` 4, two lines at scale 1 would need 2 * 20 + 2 * 4
 * = 48.
 */
export function connectionBannerHeight(fontScale: number): number {
  return Math.max(sizes.touch, textHeight(MAX_LINES, fontScale) + 2 * space.xs)
}

/**
 * Returns the height of the "Reconnecting…" banner. It fits between the header and the content, so nothing has to move.
 */
export function reconnectingBannerHeight(fontScale: number): number {
  // Counts one line of text only, without the padding and the touch minimum that
  // `connectionBannerHeight` includes.
  return textHeight(1, fontScale)
}

function textHeight(lines: number, fontScale: number): number {
  // Scales below 1 count as 1, and scales above `MAX_FONT_SCALE` count as that maximum.
  const scale = Math.min(Math.max(fontScale, 1), MAX_FONT_SCALE)
  // Rounds up so that a fraction of a line isn't cut off: a computed 22.4 becomes 23.
  return Math.ceil(typography.secondary.lineHeight * lines * scale)
}

/**
 * The negative margin of `action` cancels the band's vertical padding. A button of touch height
 * therefore makes the band just that high, which matches the minimum in `connectionBannerHeight`.
 * `flexShrink` lets a long text give way to the button beside it.
 */
const styles = {
  band: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    maxWidth: '100%',
    paddingVertical: space.xs,
  },
  mark: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2 },
  text: { flexShrink: 1 },
  action: { minHeight: sizes.touch, justifyContent: 'center', marginVertical: -space.xs },
} as const
