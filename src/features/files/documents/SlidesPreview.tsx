// Shows a presentation as a column of cards, each with the text and speaker notes of a slide.
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { DocSlide } from '@/tarn/files/docPreview'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import {
  DocumentBulletPoint,
  type DocumentPadding,
  DocumentPreviewPage,
  EmptyDocumentNotice,
} from './DocumentPreviewPage'

/**
 * A slide's own `index` is shown as it is, even 0, because `??` replaces only a missing value.
 * Without one the position counts from 1, so the third slide becomes “Slide 3”. The keys are
 * positions too, so a slide inserted at the front takes over the key of the one that was first.
 */
export function SlidesPreview({ slides, ...insets }: DocumentPadding & { slides: readonly DocSlide[] }) {
  const t = useT()
  return (
    <DocumentPreviewPage {...insets}>
      {slides.length === 0 && (
        <EmptyDocumentNotice>{t('This presentation has no slides yet.')}</EmptyDocumentNotice>
      )}
      <LazyRows>
        {slides.map((slide, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: slides have no ids
          <Slide key={index} slide={slide} number={slide.index ?? index + 1} />
        ))}
      </LazyRows>
    </DocumentPreviewPage>
  )
}

function Slide({ slide, number }: { slide: DocSlide; number: number }) {
  const t = useT()
  const styles = useStyles()
  // Title, body and notes are left out when missing or empty. `bullets` is mapped without a check,
  // so it must be an array, if need be an empty one. The bullet points get no level and therefore
  // all start at the left edge.
  const { title, body, bullets, notes } = slide
  return (
    <View style={styles.card}>
      <View style={styles.number}>
        <AppText variant="captionMedium" tone="inkSecondary" style={tabularNums}>
          {t('Slide {n}', { n: number })}
        </AppText>
      </View>
      {title && (
        <AppText selectable role="heading" variant="heading">
          {title}
        </AppText>
      )}
      {body && (
        <AppText selectable variant="reply">
          {body}
        </AppText>
      )}
      <LazyRows>
        {bullets.map((bullet, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: bullet points have no ids
          <DocumentBulletPoint key={index}>{bullet}</DocumentBulletPoint>
        ))}
      </LazyRows>
      {notes && (
        <View style={styles.notes}>
          <AppText variant="captionMedium" tone="inkSecondary">
            {t('Speaker notes')}
          </AppText>
          <AppText selectable variant="secondary" tone="inkSecondary">
            {notes}
          </AppText>
        </View>
      )}
    </View>
  )
}

/**
 * `alignSelf` keeps the pill with the slide number as narrow as its label, since a column would
 * otherwise stretch it across the card. The notes carry the hairline as their own top border, so a
 * slide without notes shows no divider.
 */
const useStyles = themedStyles(colors => ({
  card: {
    gap: space.sm,
    padding: space.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.composer,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  },
  number: {
    alignSelf: 'flex-start',
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  notes: {
    gap: space.xxs,
    marginTop: space.sm,
    paddingTop: space.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
}))
