// The controls to edit, save and share the current image, with the status of the last edit.
import { useState } from 'react'
import { ActivityIndicator, Keyboard, Pressable, StyleSheet, View } from 'react-native'
import type { FieldDraftStore } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { ASPECT_RATIOS, type ImageEditAction } from '@/tarn/media/edits/editPrompts'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { ImageEditPromptInput } from './ImageEditPromptInput'

interface ImageEditSheetProps {
  /** The number of strokes that mark the area to change. */
  maskStrokeCount: number
  /**
   * While true, a spinner replaces any problem text, and the chips that select an area, resize or
   * remove the background are disabled. Save and Share stay usable.
   */
  busy: boolean
  /**
   * Null means that there is nothing to report. Any other string shows the alert with its Retry
   * button, unless `busy` is true.
   */
  problem: string | null
  onEdit: (action: ImageEditAction) => void
  onRetry: () => void
  onPaint: () => void
  onSave: () => void
  onShare: () => void
  /**
   * Not read here, only handed to the prompt input. The caller picks the store, so the text can
   * outlive this sheet, which is unmounted while the user paints.
   */
  draft: FieldDraftStore
}

/**
 * The status place at the top holds one thing at a time: first progress, then the problem, then
 * the note about nearby areas. With 3 strokes and a failed edit, for example, the user sees the
 * problem and not the note.
 */
export function ImageEditSheet(props: ImageEditSheetProps) {
  const { maskStrokeCount, busy, problem, onEdit, onRetry, onPaint, onSave, onShare, draft } = props
  const t = useT()
  // Kept locally, so the ratio row is closed again whenever the sheet is mounted anew, for example
  // after painting.
  const [isChoosingRatio, setIsChoosingRatio] = useState(false)
  // The shared path for ratios, background removal and typed prompts. Painting, saving and sharing
  // bypass it, so they leave the ratio row as it is.
  const edit = (action: ImageEditAction) => {
    // The prompt field may still have the focus when a chip is pressed, and its keyboard would
    // cover part of the screen during the edit.
    Keyboard.dismiss()
    // Also closes the row when another kind of edit starts, so no stale ratio choices stay above
    // the chips.
    setIsChoosingRatio(false)
    onEdit(action)
  }
  return (
    <>
      {busy ? (
        <View role="progressbar" aria-label={t('Applying your edit…')} style={styles.status}>
          <ActivityIndicator size="small" />
          <AppText variant="secondary">{t('Applying your edit…')}</AppText>
        </View>
      ) : problem !== null ? (
        <View role="alert" style={styles.status}>
          <AppText variant="secondary" tone="danger" numberOfLines={2} style={styles.problem}>
            {problem}
          </AppText>
          <PillButton label={t('Retry')} onPress={onRetry} />
        </View>
      ) : (
        maskStrokeCount > 0 && (
          <AppText variant="secondary" tone="muted" style={styles.note}>
            {t('This edit may also adjust nearby areas.')}
          </AppText>
        )
      )}
      {isChoosingRatio && (
        <ChipRow>
          {ASPECT_RATIOS.map(aspectRatio => (
            <PillButton
              key={aspectRatio}
              label={aspectRatio}
              accessibilityLabel={`${t('Resize')} ${aspectRatio}`}
              disabled={busy}
              onPress={() => edit({ kind: 'resize', aspectRatio })}
            />
          ))}
        </ChipRow>
      )}
      <ChipRow>
        <ActionChip
          icon="edit"
          label={t('Select area')}
          count={maskStrokeCount}
          disabled={busy}
          onPress={onPaint}
        />
        <ActionChip
          icon="edit"
          label={t('Resize')}
          expanded={isChoosingRatio}
          disabled={busy}
          onPress={() => setIsChoosingRatio(!isChoosingRatio)}
        />
        <ActionChip
          icon="sparkle"
          label={t('Remove BG')}
          disabled={busy}
          onPress={() => edit({ kind: 'remove-bg' })}
        />
        <ActionChip icon="inbox" label={t('Save')} onPress={onSave} />
        <ActionChip icon="share" label={t('Share')} onPress={onShare} />
      </ChipRow>
      <ImageEditPromptInput busy={busy} draft={draft} onSend={prompt => edit({ kind: 'prompt', prompt })} />
    </>
  )
}

/**
 * Scrolls sideways instead of wrapping, so long translated labels add no height to the panel. The
 * padding is on the content, which lets chips scroll up to the edge of the row.
 */
function ChipRow({ children }: { children: React.ReactNode }) {
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.row}>
      {children}
    </ScrollView>
  )
}

interface ActionChipProps {
  icon: IconName
  label: string
  /** If greater than 0, the chip is highlighted and shows the number. */
  count?: number
  /** Whether the chip's row of options is open. Undefined if the chip doesn't open such a row. */
  expanded?: boolean
  disabled?: boolean
  onPress: () => void
}

/**
 * A chip without `count` falls back to 0 and is never filled. With a count of 3, the chip gets the
 * accent color and a badge with 3, and its accessible label ends in "(3)".
 */
function ActionChip({ icon, label, count = 0, expanded, disabled = false, onPress }: ActionChipProps) {
  const chips = useChipStyles()
  const { onColor, ink } = useColors()
  const isFilled = count > 0
  return (
    <Pressable
      role="button"
      aria-label={isFilled ? `${label} (${count})` : label}
      aria-expanded={expanded}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        chips.chip,
        expanded && chips.expanded,
        isFilled && chips.filled,
        disabled && chips.disabled,
        pressed && PRESSED_STYLE,
      ]}
    >
      <Icon name={icon} size={sizes.iconSm} color={isFilled ? onColor : ink} />
      <AppText variant="secondary" tone={isFilled ? 'onColor' : 'ink'}>
        {label}
      </AppText>
      {isFilled && (
        <View style={chips.badge}>
          <AppText variant="captionMedium" tone="onColor">
            {count}
          </AppText>
        </View>
      )}
    </Pressable>
  )
}

/**
 * Used as a minimum height, so a chip can still grow with larger text.
 */
const CHIP_HEIGHT = 38

/**
 * The chip applies these in the order expanded, filled, disabled. Both `expanded` and `filled` set
 * the background, so a chip that is both looks filled.
 */
const useChipStyles = themedStyles(colors => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: CHIP_HEIGHT,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  expanded: { backgroundColor: colors.fillActive },
  filled: { backgroundColor: colors.accent },
  disabled: { opacity: 0.4 },
  badge: {
    minWidth: 20,
    alignItems: 'center',
    paddingHorizontal: space.sm,
    borderRadius: radii.pill,
    backgroundColor: 'rgba(0, 0, 0, 0.28)',
  },
}))

/**
 * `problem` takes the free width of its row, which keeps the Retry button at the end and makes
 * long text wrap or be cut instead of pushing the button out.
 */
const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: space.lg, paddingHorizontal: space.xl },
  problem: { flex: 1 },
  note: { paddingHorizontal: space.xl },
  row: { gap: space.md, paddingHorizontal: space.xl },
})
