// The band under a chat's header that tells of a link which is not well, or of what went wrong in the chat itself.
import type { ReactElement, ReactNode } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useConnectionLine } from '@/features/connection/useConnectionLine'
import { type TextKey, useT } from '@/i18n'
import type { ConnectionLineState } from '@/tarn/pairing/connectionLine'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, type Palette, sizes, space, typography, useColors } from '@/ui/theme/theme'

/**
 * Turns the state of the link, or an error of the chat, into a band and the height that the frame
 * has to reserve for it. `useConnectionBelow` chooses: trouble with the link comes first, and the
 * chat's error shows only when the link has none. Both end in `Band`, which draws the mark and the
 * text. `bandHeight` computes the height instead of measuring it, so it has to be kept in step
 * with the styles and the number of lines.
 */
type Trouble = Exclude<ConnectionLineState, 'none'>

/** Without a colour the phone is still trying. */
const TROUBLES: Readonly<Record<Trouble, { text: TextKey; color?: keyof Palette }>> = {
  connecting: { text: 'Connecting…' },
  reconnecting: { text: 'Reconnecting…' },
  incompatible: { text: 'Update Tarn on your computer to use this phone app.', color: 'danger' },
  unreachable: { text: "Can't reach your computer. Showing what's saved.", color: 'warning' },
  removed: { text: 'This phone was removed from your computer.', color: 'danger' },
}

/**
 * Used both to cut the text and to compute the height; if the two differed, the text could outgrow
 * its space.
 */
const LINES = 2

/**
 * Only a removed phone gets a button, since pairing again is what the user can do about it from
 * here.
 */
export function ConnectionBand({ state }: { state: Trouble }) {
  const t = useT()
  const { openPairing } = useConnection()
  const { text, color } = TROUBLES[state]
  return (
    <Band text={t(text)} color={color}>
      {state === 'removed' && (
        <Pressable role="button" onPress={openPairing} style={styles.action}>
          <AppText variant="secondary" tone="accent">
            {t('Pair again')}
          </AppText>
        </Pressable>
      )}
    </Band>
  )
}

function Band({ text, color, children }: { text: string; color?: keyof Palette; children?: ReactNode }) {
  const colors = useColors()
  return (
    <View role="alert" style={styles.band}>
      {color ? (
        <View style={[styles.mark, { backgroundColor: colors[color] }]} />
      ) : (
        <PulsingDot color={colors.muted} />
      )}
      <AppText variant="secondary" tone="muted" numberOfLines={LINES} style={styles.text}>
        {text}
      </AppText>
      {children}
    </View>
  )
}

/**
 * For the frame: `<SessionScreen {...useConnectionBelow()}>`. Empty while all is well. What went wrong in the chat
 * itself shows while the link has nothing to tell.
 */
export function useConnectionBelow(error: string | null = null): {
  below?: ReactElement
  belowHeight?: number
} {
  const state = useConnectionLine()
  const { fontScale } = useWindowDimensions()
  // Neither field is set then, so spreading the result gives the frame no band and no height. An
  // empty error string counts as no error.
  if (state === 'none' && !error) return {}
  // The fallback to an empty string is only for the type: with the state 'none', this line is
  // reached only if there is an error.
  return {
    below: state === 'none' ? <Band text={error ?? ''} color="danger" /> : <ConnectionBand state={state} />,
    belowHeight: bandHeight(fontScale),
  }
}

/**
 * Font scales below 1 count as 1, and those above the maximum as the maximum. With a line height
 * of 20 and an `xs` of 4, for example, a scale of 1.3 gives 2 × 20 × 1.3 = 52, plus 8 of padding
 * that doesn't scale: 60. The result is never less than the touch size, so the button fits.
 */
export function bandHeight(fontScale: number): number {
  const scale = Math.min(Math.max(fontScale, 1), MAX_FONT_SCALE)
  return Math.max(sizes.touch, Math.ceil(typography.secondary.lineHeight * LINES * scale) + 2 * space.xs)
}

/**
 * The negative margin of `action` cancels the band's vertical padding. Without it, a button of
 * touch height would make the band taller than `bandHeight` may have reserved.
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
