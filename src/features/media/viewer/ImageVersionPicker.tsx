// Thumbnails of all versions of an image. The user taps one to switch to that version.
import { useEffect, useRef } from 'react'
import { Pressable, type ScrollViewInstance, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { formatPromptForDisplay } from '@/tarn/media/edits/editPrompts'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import { useStableCallback } from '@/ui/useStableCallback'
import { RemoteImage } from '../RemoteImage'
import type { PictureInViewer } from './pictureVersions'
import { usePreviewSource } from './usePreviewSource'

interface ImageVersionPickerProps {
  /**
   * Must contain `selectedVersion` as the same object, because the picker compares by identity and
   * not by file id.
   */
  versions: readonly PictureInViewer[]
  selectedVersion: PictureInViewer
  onSelect: (version: PictureInViewer) => void
}

export function ImageVersionPicker({ versions, selectedVersion, onSelect }: ImageVersionPickerProps) {
  const t = useT()
  // An equal copy of a version would give -1 here. The caption would then read "0 of 2", and no
  // thumbnail would be highlighted.
  const index = versions.indexOf(selectedVersion)
  const scrollView = useRef<ScrollViewInstance>(null)
  // Scrolls to the selected version. A new version is added at the end, which may be out of view.
  const showSelected = useStableCallback(() => {
    // Aims one thumbnail before the selected one, so that its predecessor stays visible as well.
    // For index 3 the target is 2 steps; for index 0 it would be -1 step, which is raised to 0. It
    // also runs when the content size changes, because right after a version is added the strip
    // may not have its new width yet, and the scroll would stop short.
    scrollView.current?.scrollTo({ x: Math.max(0, (index - 1) * THUMBNAIL_STEP), animated: true })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: also runs when another version is selected
  useEffect(showSelected, [index, showSelected])
  return (
    <View style={styles.strip}>
      <View style={styles.captions}>
        <AppText variant="secondary" tone="muted">
          {/* If the versions are the images of one message, none has a parent, and each is an original. */}
          {selectedVersion.meta.parentJobId ? t('Edited from previous') : t('Original')}
        </AppText>
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {t('{n} of {total}', { n: index + 1, total: versions.length })}
        </AppText>
      </View>
      <ScrollView
        ref={scrollView}
        horizontal
        showsHorizontalScrollIndicator={false}
        onContentSizeChange={showSelected}
        contentContainerStyle={styles.pictures}
      >
        <LazyRows>
          {versions.map((version, at) => (
            <Thumbnail
              key={version.meta.fileId}
              version={version}
              label={t('Version {n}', { n: at + 1 })}
              selected={version === selectedVersion}
              onPress={() => onSelect(version)}
            />
          ))}
        </LazyRows>
      </ScrollView>
    </View>
  )
}

interface ThumbnailProps {
  version: PictureInViewer
  label: string
  selected: boolean
  onPress: () => void
}

/**
 * Prefers the preview source and falls back to the file's own reference. The image is described by
 * the prompt that made it, or by the file name if there is no prompt text to display.
 */
function Thumbnail({ version, label, selected, onPress }: ThumbnailProps) {
  const frames = useFrameStyles()
  const preview = usePreviewSource(version)
  return (
    <Pressable
      role="button"
      aria-label={label}
      {...toggleProps(selected)}
      onPress={onPress}
      style={({ pressed }) => [frames.frame, selected && frames.selected, pressed && PRESSED_STYLE]}
    >
      <RemoteImage
        {...(preview ? { directSource: preview } : { mediaRef: version.file.ref })}
        label={formatPromptForDisplay(version.meta.prompt ?? '') || version.file.name}
        style={styles.picture}
      />
    </Pressable>
  )
}

const THUMBNAIL_SIZE = 56
/**
 * Used for both the padding and the border, so each side of a picture gets 2 * 2 = 4 and a whole
 * frame measures 56 + 8 = 64. The scroll step relies on this sum.
 */
const FRAME_WIDTH = 2
/** The distance from one thumbnail to the next. */
const THUMBNAIL_STEP = THUMBNAIL_SIZE + 4 * FRAME_WIDTH + space.xs

/**
 * An unselected frame has a transparent border of the same width, so selecting a version changes
 * only the color and moves nothing. The outer radius is larger by the width of padding plus
 * border, which keeps both curves parallel.
 */
const useFrameStyles = themedStyles(colors => ({
  frame: {
    padding: FRAME_WIDTH,
    borderWidth: FRAME_WIDTH,
    borderColor: 'transparent',
    borderRadius: radii.card + 2 * FRAME_WIDTH,
  },
  selected: { borderColor: colors.accent },
}))

/**
 * The strip's side padding is reduced by the 4 that the frame occupies, so the first picture lines
 * up with the caption above it.
 */
const styles = StyleSheet.create({
  strip: { gap: space.sm },
  captions: { flexDirection: 'row', justifyContent: 'space-between', paddingHorizontal: space.xl },
  pictures: { gap: space.xs, paddingHorizontal: space.xl - 2 * FRAME_WIDTH },
  picture: { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE, borderRadius: radii.card },
})
