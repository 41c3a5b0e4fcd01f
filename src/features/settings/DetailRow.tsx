// A row of two lines: what it is about, and how that stands.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { ROW_GAP, ROW_ICON } from '@/ui/settings/SettingsKit'
import type { Spoken } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { type Palette, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface DetailRowProps {
  icon: ReactNode
  title: string
  detail?: string | null
  /** Default "inkSecondary". */
  detailTone?: keyof Palette
  /** Colours a dot before the detail. */
  dot?: keyof Palette
  /** For rows that are pressed: what `useSpokenValue` returned for both lines. */
  spoken?: Spoken
  /** What stands at the end: a switch, a button. */
  children?: ReactNode
}

export function DetailRow({ icon, title, detail, detailTone, dot, spoken, children }: DetailRowProps) {
  const styles = useStyles()
  const colors = useColors()
  return (
    <View style={styles.row}>
      <View style={[ROW_ICON, styles.icon]}>{icon}</View>
      <View {...spoken?.value} style={styles.texts}>
        <AppText tone="ink" numberOfLines={1}>
          {title}
        </AppText>
        {detail ? (
          <View style={styles.detail}>
            {dot && <View style={[styles.dot, { backgroundColor: colors[dot] }]} />}
            <AppText variant="secondary" tone={detailTone ?? 'inkSecondary'} numberOfLines={1}>
              {detail}
            </AppText>
          </View>
        ) : null}
      </View>
      {children}
    </View>
  )
}

const useStyles = themedStyles(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: ROW_GAP,
    minHeight: sizes.rowTwo,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  icon: { width: 'auto', minWidth: ROW_ICON.width },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  detail: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2 },
}))
