// Components that the contents of different items share.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { panelBoxStyle, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'

export function ItemContentCard({ children }: { children: ReactNode }) {
  // Children are stacked with the gap of the card, so they need no outer margins of their own.
  return <View style={useStyles().card}>{children}</View>
}

/** Card with only a message. */
export function EmptyStateCard({ children }: { children: string }) {
  // Reuses the normal card, so an empty state has the same padding and panel as one with content.
  return (
    <ItemContentCard>
      <AppText tone="muted" style={CENTERED_TEXT}>
        {children}
      </AppText>
    </ItemContentCard>
  )
}

export function ActionButtonRow({ children }: { children: ReactNode }) {
  // Wraps, so that long translated labels move a button to the next line.
  return <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: space.md }}>{children}</View>
}

/**
 * The value is selectable so that things like a file path can be copied.
 */
export function LabeledText({ label, children }: { label: string; children: string }) {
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
 * The number comes first, then its label. The label also serves as a React key, so labels must be
 * unique within one list.
 */
type Count = readonly [number, string]

/** Boxes of equal width. They wrap in pairs, so that no box is left alone in a line. */
export function ItemCountTiles({ counts }: { counts: readonly Count[] }) {
  // An empty list gives no pairs and so an empty container.
  const styles = useStyles()
  const pairs: (readonly Count[])[] = []
  // Steps by two and lets slice stop at the end of the list: four counts give the slices 0–1 and
  // 2–3, three give 0–1 and a last pair with one box.
  for (let index = 0; index < counts.length; index += 2) pairs.push(counts.slice(index, index + 2))
  // A pair is keyed by the label of its first box, which is enough because no label occurs twice.
  return (
    <View style={styles.counts}>
      {pairs.map(pair => (
        <View key={pair[0]?.[1]} style={styles.pair}>
          {pair.map(([count, label]) => (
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
      ))}
    </View>
  )
}

/** Minimum width of a pair: a phone shows one pair in a line, a tablet two. */
const MIN_PAIR_WIDTH = 232

/**
 * A pair starts at its minimum width and grows to fill the line. In 400 points two pairs would
 * need 464 plus the gap, so the second one wraps. Within a pair, flex: 1 splits the width evenly,
 * and a box without a partner takes all of it.
 */
const useStyles = themedStyles(colors => ({
  card: { gap: space.lg, padding: space.xl, ...panelBoxStyle(colors, radii.cardGroup) },
  box: { gap: space.xxs, padding: space.lg, borderRadius: radii.card, backgroundColor: colors.fillSecondary },
  counts: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  pair: { flexGrow: 1, flexBasis: MIN_PAIR_WIDTH, flexDirection: 'row', gap: space.md },
  count: {
    flex: 1,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
