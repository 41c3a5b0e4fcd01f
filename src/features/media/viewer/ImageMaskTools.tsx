// The buttons for painting a mask: brush sizes, undo, redo and clear.
import { StyleSheet, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { EMPTY_MASK_HISTORY, type MaskHistory, redo, undo } from '@/tarn/media/edits/maskStrokes'
import { Chip } from '@/ui/choices/Chip'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { radii, space } from '@/ui/theme/theme'
import { ImageViewerPanel, VIEWER_PANEL_COLOR } from './ImageViewerPanel'

/** Sizes are fractions of the viewer's shorter side. */
export const BRUSH_SIZES: readonly { label: TextKey; size: number }[] = [
  { label: 'Small', size: 0.035 },
  { label: 'Medium', size: 0.065 },
  { label: 'Large', size: 0.11 },
]
export const DEFAULT_BRUSH_SIZE_RATIO = 0.065

interface ImageMaskToolsProps {
  /** The image has loaded, so the user can paint on it. */
  isReady: boolean
  brushSize: number
  onBrushSizeChange: (size: number) => void
  history: MaskHistory
  onChangeHistory: (history: MaskHistory) => void
  onDone: () => void
  /** The panel is on the right, as on a phone in landscape. */
  isPanelAtSide: boolean
  onHeight: (height: number) => void
}

export function ImageMaskTools({
  isReady,
  brushSize,
  onBrushSizeChange,
  history,
  onChangeHistory,
  onDone,
  ...panelProps
}: ImageMaskToolsProps) {
  const t = useT()
  const { strokes, undone } = history
  return (
    <ImageViewerPanel {...panelProps}>
      {isReady && strokes.length === 0 && (
        <View style={styles.above}>
          <View style={styles.hint}>
            <AppText variant="secondary">{t('Paint over the area you want to change')}</AppText>
          </View>
        </View>
      )}
      <View role="radiogroup" aria-label={t('Brush size')} style={styles.row}>
        {BRUSH_SIZES.map(brush => (
          <Chip
            key={brush.label}
            role="radio"
            label={t(brush.label)}
            accessibilityLabel={`${t('Brush size')}: ${t(brush.label)}`}
            selected={brush.size === brushSize}
            onPress={() => onBrushSizeChange(brush.size)}
          />
        ))}
      </View>
      <View style={styles.row}>
        <PillButton
          label={t('Undo')}
          disabled={strokes.length === 0}
          onPress={() => onChangeHistory(undo(history))}
        />
        <PillButton
          label={t('Redo')}
          disabled={undone.length === 0}
          onPress={() => onChangeHistory(redo(history))}
        />
        <PillButton
          label={t('Clear')}
          disabled={strokes.length === 0}
          onPress={() => onChangeHistory(EMPTY_MASK_HISTORY)}
        />
        <PillButton label={t('Done')} variant="accent" onPress={onDone} style={styles.done} />
      </View>
    </ImageViewerPanel>
  )
}

/** Height of the hint. Fits three lines of the largest text size. */
const HINT_HEIGHT = 120

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
  },
  done: { marginLeft: 'auto' },
  // Don't use `bottom: '100%'`. On phones, it ignores the panel's padding, so the hint would cover the brush sizes.
  above: {
    position: 'absolute',
    top: -HINT_HEIGHT - space.lg,
    left: space.xl,
    right: space.xl,
    height: HINT_HEIGHT,
    justifyContent: 'flex-end',
    alignItems: 'center',
    pointerEvents: 'none',
  },
  hint: {
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: VIEWER_PANEL_COLOR,
  },
})
