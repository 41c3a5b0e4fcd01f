// Shows a presentation slide by slide, with the speaker notes.
import { useLayoutEffect, useRef, useState } from 'react'
import { Pressable, type ScrollViewInstance, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { Slide } from '@/tarn/space/slides'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredColumnStyle,
  centeredSquareStyle,
  maxContentWidths,
  panelBoxStyle,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'

interface SlidesDeckViewProps {
  slides: readonly Slide[]
  refreshing: boolean
  onRefresh: () => void
}

export function SlidesDeckView({ slides, refreshing, onRefresh }: SlidesDeckViewProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const pagerRef = useRef<ScrollViewInstance>(null)
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 })
  const [selected, setSelected] = useState(0)
  const [areNotesOpen, setNotesOpen] = useState(false)
  const lastIndex = Math.max(0, slides.length - 1)
  // Show the last slide if the presentation has become shorter.
  const index = Math.min(selected, lastIndex)
  const refreshControl = (
    <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tintColor={muted} colors={[muted]} />
  )

  // Keeps the same slide visible when the phone is rotated or the presentation was loaded again.
  const indexRef = useRef(index)
  indexRef.current = index
  // biome-ignore lint/correctness/useExhaustiveDependencies: the pager also has to move if the number of slides changes
  useLayoutEffect(() => {
    pagerRef.current?.scrollTo({ x: indexRef.current * width, animated: false })
  }, [width, slides.length])

  /** The slide that a button scrolls to. The slides that pass by on the way don't count as selected. */
  const targetIndexRef = useRef<number | null>(null)
  const goTo = (next: number) => {
    const target = Math.min(lastIndex, Math.max(0, next))
    haptics.selection()
    targetIndexRef.current = target
    setSelected(target)
    pagerRef.current?.scrollTo({ x: target * width, animated: true })
  }

  if (slides.length === 0)
    return (
      <ScrollView refreshControl={refreshControl} contentContainerStyle={styles.nothing}>
        <AppText tone="muted" style={CENTERED_TEXT}>
          {t('This presentation has no slides yet.')}
        </AppText>
      </ScrollView>
    )
  return (
    <View style={{ flex: 1 }}>
      <ScrollView
        ref={pagerRef}
        // Also measure the height. In browsers, a page without a fixed height would grow with its slide.
        onLayout={({ nativeEvent: { layout } }) => setSize({ width: layout.width, height: layout.height })}
        horizontal
        pagingEnabled
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent: { contentOffset, layoutMeasurement } }) => {
          // While the phone is being rotated, the pages still have their old width, so the scroll position is
          // meaningless.
          if (Math.abs(layoutMeasurement.width - width) > 1) return
          const scrolledIndex = Math.min(lastIndex, Math.max(0, Math.round(contentOffset.x / width)))
          if (targetIndexRef.current !== null && targetIndexRef.current !== scrolledIndex) return
          targetIndexRef.current = null
          setSelected(scrolledIndex)
        }}
        onScrollBeginDrag={() => {
          targetIndexRef.current = null
        }}
        style={{ flex: 1 }}
      >
        {width > 0 &&
          slides.map((slide, slideIndex) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: slides have no id
            <View key={slideIndex} style={{ width, height }}>
              {Math.abs(slideIndex - index) <= 1 && (
                <ScrollView
                  refreshControl={refreshControl}
                  showsVerticalScrollIndicator={false}
                  contentContainerStyle={styles.page}
                >
                  <SlideCard slide={slide} />
                </ScrollView>
              )}
            </View>
          ))}
      </ScrollView>
      {areNotesOpen && (
        <View style={styles.notes}>
          <AppText variant="captionMedium" tone="muted">
            {t('Speaker notes')}
          </AppText>
          <ScrollView style={{ flexGrow: 0 }}>
            <AppText variant="secondary" tone={slides[index]?.notes ? 'content' : 'muted'}>
              {slides[index]?.notes ?? t('No speaker notes for this slide.')}
            </AppText>
          </ScrollView>
        </View>
      )}
      <View style={styles.bar}>
        <ArrowButton
          icon="back"
          label={t('Previous slide')}
          disabled={index === 0}
          onPress={() => goTo(index - 1)}
        />
        <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
          {`${index + 1} / ${slides.length}`}
        </AppText>
        <ArrowButton
          icon="chevronRight"
          label={t('Next slide')}
          disabled={index === lastIndex}
          onPress={() => goTo(index + 1)}
        />
        <View style={{ flex: 1 }} />
        <Pressable
          role="button"
          onPress={() => setNotesOpen(!areNotesOpen)}
          style={({ pressed }) => [styles.toggle, areNotesOpen && styles.on, pressed && PRESSED_STYLE]}
        >
          <AppText variant="uiMedium" tone={areNotesOpen ? 'paper' : 'ink'}>
            {areNotesOpen ? t('Hide notes') : t('Show notes')}
          </AppText>
        </Pressable>
      </View>
    </View>
  )
}

function SlideCard({ slide: { title, body, notes } }: { slide: Slide }) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.card}>
      {title && (
        <AppText variant="title" tone="ink" accessibilityRole="header">
          {title}
        </AppText>
      )}
      {body !== '' && <Markdown text={body} />}
      {!title && !body && (
        <AppText tone="muted" style={CENTERED_TEXT}>
          {t('This slide has no text content yet.')}
        </AppText>
      )}
      {!title && !body && notes && (
        <View style={styles.own}>
          <AppText variant="captionMedium" tone="muted">
            {t('Speaker notes')}
          </AppText>
          <AppText variant="secondary">{notes}</AppText>
        </View>
      )}
    </View>
  )
}

interface ArrowButtonProps {
  icon: IconName
  label: string
  disabled: boolean
  onPress: () => void
}

function ArrowButton({ icon, label, disabled, onPress }: ArrowButtonProps) {
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [ARROW_STYLE, disabled && { opacity: 0.35 }, pressed && PRESSED_STYLE]}
    >
      <Icon name={icon} size={sizes.iconSmall} />
    </Pressable>
  )
}

const ARROW_STYLE = centeredSquareStyle(sizes.touch)

const useStyles = themedStyles(colors => ({
  nothing: { flexGrow: 1, justifyContent: 'center', padding: space.xxl },
  page: { ...centeredColumnStyle(maxContentWidths.chat), padding: sizes.screenPadding },
  card: { gap: space.lg, minHeight: 220, padding: space.xxl, ...panelBoxStyle(colors, radii.composer) },
  own: { gap: space.xs, padding: space.lg, borderRadius: radii.card, backgroundColor: colors.fillSecondary },
  notes: {
    gap: space.xs,
    maxHeight: 140,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  toggle: {
    height: sizes.touch,
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
  },
  on: { backgroundColor: colors.ink },
}))
