// The band under a chat's header that tells of a link which is not well.
import type { ReactElement } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useConnectionLine } from '@/features/connection/useConnectionLine'
import { useSessionLayout } from '@/features/shell/frame/sessionLayout'
import { type TextKey, useT } from '@/i18n'
import type { ConnectionLineState } from '@/tarn/pairing/connectionLine'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, type Palette, sizes, space, typography, useColors } from '@/ui/theme/theme'

type Trouble = Exclude<ConnectionLineState, 'none'>

/** Without a colour the phone is still trying. */
const TROUBLES: Readonly<Record<Trouble, { text: TextKey; color?: keyof Palette }>> = {
  connecting: { text: 'Connecting…' },
  reconnecting: { text: 'Reconnecting…' },
  incompatible: { text: 'Update Tarn on your computer to use this phone app.', color: 'danger' },
  unreachable: { text: "Can't reach your computer. Showing what's saved.", color: 'warning' },
  removed: { text: 'This phone was removed from your computer.', color: 'danger' },
}

const LINES = 2

export function ConnectionBand({ state }: { state: Trouble }) {
  const t = useT()
  const colors = useColors()
  const { openPairing } = useConnection()
  const { text, color } = TROUBLES[state]
  return (
    <View role="alert" style={styles.band}>
      {color ? (
        <View style={[styles.mark, { backgroundColor: colors[color] }]} />
      ) : (
        <PulsingDot color={colors.muted} />
      )}
      <AppText variant="secondary" tone="muted" numberOfLines={LINES} style={styles.text}>
        {t(text)}
      </AppText>
      {state === 'removed' && (
        <Pressable role="button" onPress={openPairing} style={styles.action}>
          <AppText variant="secondary" tone="accent">
            {t('Pair again')}
          </AppText>
        </Pressable>
      )}
    </View>
  )
}

/** For the frame: `<SessionScreen {...useConnectionBelow()}>`. Empty while all is well. */
export function useConnectionBelow(): { below?: ReactElement; belowHeight?: number } {
  const state = useConnectionLine()
  const { fontScale } = useWindowDimensions()
  if (state === 'none') return {}
  return { below: <ConnectionBand state={state} />, belowHeight: bandHeight(fontScale) }
}

export function bandHeight(fontScale: number): number {
  const scale = Math.min(Math.max(fontScale, 1), MAX_FONT_SCALE)
  return Math.max(sizes.touch, Math.ceil(typography.secondary.lineHeight * LINES * scale) + 2 * space.xs)
}

/** What went wrong in the chat itself, laid over its content. The band has the word before it. */
export function ConnectionNotice({ error }: { error: string | null }) {
  const { top } = useSessionLayout()
  const state = useConnectionLine()
  if (state !== 'none' || !error) return null
  return (
    <View role="alert" style={[styles.notice, { top }]}>
      <AppText variant="secondary" tone="muted" numberOfLines={LINES}>
        {error}
      </AppText>
    </View>
  )
}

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
  notice: {
    position: 'absolute',
    zIndex: 1,
    left: sizes.screenPadding,
    right: sizes.screenPadding,
    pointerEvents: 'none',
  },
} as const
