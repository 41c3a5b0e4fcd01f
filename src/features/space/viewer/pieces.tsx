// What the bodies of the viewer are put together from.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { panel, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'

export function InfoCard({ children }: { children: ReactNode }) {
  // The hook is called inline but unconditionally, so the order of hooks stays the same in each
  // render.
  return <View style={useStyles().card}>{children}</View>
}

/** A card that has only this to say. */
export function EmptyCard({ children }: { children: string }) {
  // The children are typed as a string because they go straight into a text element; other content
  // belongs in InfoCard.
  return (
    <InfoCard>
      <AppText tone="muted" style={CENTERED_TEXT}>
        {children}
      </AppText>
    </InfoCard>
  )
}

export function Actions({ children }: { children: ReactNode }) {
  // Buttons that don't fit move to the next line instead of being squeezed. No theme colour is
  // needed, so the style can stay inline.
  return <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: space.md }}>{children}</View>
}

/**
 * Only the value can be selected and copied, not its label.
 */
export function Labelled({ label, children }: { label: string; children: string }) {
  const styles = useStyles()
  return (
    <View style={styles.box}>
      <AppText variant="captionMedium" tone="muted">
        {label}
      </AppText>
      <AppText variant="secondary" selectable>
        {children}
      </AppText>
    </View>
  )
}

/**
 * Each label is also the React key of its box, so the labels within one call must differ. The
 * counts are turned into strings, so a count of 0 is shown as "0".
 */
export function Counts({ counts }: { counts: readonly (readonly [number, string])[] }) {
  const styles = useStyles()
  return (
    <View style={styles.counts}>
      {counts.map(([count, label]) => (
        <View key={label} style={styles.count}>
          <AppText variant="heading" tone="ink" style={tabularNums}>
            {String(count)}
          </AppText>
          <AppText variant="caption" tone="muted">
            {label}
          </AppText>
        </View>
      ))}
    </View>
  )
}

/**
 * A count box is at least 96 wide and grows into the space left in its line. A box that wraps
 * alone into the last line therefore fills that whole line.
 */
const useStyles = themedStyles(colors => ({
  card: { gap: space.lg, padding: space.xl, ...panel(colors, radii.cardGroup) },
  box: { gap: space.xxs, padding: space.lg, borderRadius: radii.card, backgroundColor: colors.fillSecondary },
  counts: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  count: {
    flexGrow: 1,
    minWidth: 96,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
