// Horizontal list of a hub's artifacts, which can be collapsed.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { parseIsoTime } from '@/tarn/tools/payloadValues'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import type { PressState } from '@/ui/choices/RowButton'
import { List } from '@/ui/lists/List'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, radii, sizes, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeLabels'
import type { HubArtifact } from './hubArtifacts'
import { SectionHeader } from './hubOverviewRowViews'

interface ArtifactsCarouselProps {
  artifacts: readonly HubArtifact[]
  /**
   * Passed in instead of read here, so that all cards measure their age from the same moment.
   */
  now: number
  onOpen: (artifact: HubArtifact) => void
}

/**
 * The header with the count stays visible when the section is collapsed, but the list is
 * unmounted, so it opens again at the first card. The list's negative margin cancels the screen's
 * padding, which lets cards scroll to the very edge, and the equal padding inside the content
 * keeps the first card aligned with the header.
 */
export function ArtifactsCarousel({ artifacts, now, onOpen }: ArtifactsCarouselProps) {
  const t = useT()
  // Kept only in this component, so the section is open again after it has been unmounted.
  const [open, setOpen] = useState(true)
  return (
    <View style={{ gap: space.sm }}>
      <SectionHeader
        label={`${t('Artifacts')} · ${artifacts.length}`}
        open={open}
        onPress={() => setOpen(!open)}
      />
      {open && (
        <List
          horizontal
          data={artifacts}
          keyExtractor={({ id }) => id}
          initialNumToRender={4}
          windowSize={5}
          showsHorizontalScrollIndicator={false}
          style={{ flexGrow: 0, marginHorizontal: -sizes.screenPadding }}
          contentContainerStyle={{ gap: space.md, paddingHorizontal: sizes.screenPadding }}
          renderItem={({ item }) => <ArtifactCard artifact={item} now={now} onPress={() => onOpen(item)} />}
        />
      )}
    </View>
  )
}

interface ArtifactCardProps {
  artifact: HubArtifact
  now: number
  onPress: () => void
}

/**
 * The title is the button's label, while the source and the age form its accessibility value.
 * `rowProps` go on the button and `valueProps` on the line that shows these two, so both must come
 * from the same `accessibility` object.
 */
function ArtifactCard({ artifact: { title, source, updatedAt }, now, onPress }: ArtifactCardProps) {
  const t = useT()
  const styles = useStyles()
  // A result of 0 means there is no usable time. The age then becomes an empty text and its label
  // is left out, instead of showing an age counted from 1970.
  const at = parseIsoTime(updatedAt)
  const sourceLabel = source === 'library' ? t('Library') : t('Space')
  const age = at === 0 ? '' : relativeTime(at, now)
  const accessibility = useAccessibilityValue(joinAccessibilityLabel(t, sourceLabel, age))
  return (
    <Pressable
      role="button"
      aria-label={title}
      {...accessibility.rowProps}
      onPress={onPress}
      style={({ pressed, hovered }: PressState) => [styles.card, (pressed || hovered) && styles.lit]}
    >
      <View {...accessibility.valueProps} style={styles.head}>
        <View style={styles.pill}>
          <AppText variant="captionMedium" tone="inkSecondary">
            {sourceLabel}
          </AppText>
        </View>
        {age !== '' && (
          <AppText variant="caption" tone="inkHint" style={tabularNums}>
            {age}
          </AppText>
        )}
      </View>
      <AppText variant="uiMedium" tone="ink" numberOfLines={2}>
        {title}
      </AppText>
    </Pressable>
  )
}

/**
 * The fixed width keeps the cards equal in the row, and the minimum height lets a title of two
 * lines make its card taller. `lit` comes after `card` in the style list, so its background wins
 * while the card is pressed or hovered.
 */
const useStyles = themedStyles(colors => ({
  card: {
    width: 158,
    minHeight: 82,
    gap: space.md,
    padding: space.lg,
    ...panelBoxStyle(colors, radii.cardGroup),
  },
  lit: { backgroundColor: colors.fillHover },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: space.sm },
  pill: {
    paddingHorizontal: space.sm,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
