// A visual in a chat: charts, texts and controls that an agent has arranged. Shows a placeholder while the visual
// loads, and a message if the phone can't display it.
import { View } from 'react-native'
import { useInlineVisualMetadata } from '@/features/sessions/useTurnMetadata'
import { useT } from '@/i18n'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors, weights } from '@/ui/theme/theme'
import { isHtmlPage, parseVisualTreeSource } from './parseVisualTree'
import { type InlineVisualContentOptions, useInlineVisualContent } from './useInlineVisualContent'
import { VisualTree } from './VisualTree'

/**
 * `threadId`, `format` and `title` may be left out, in which case the metadata of the visual fills
 * them in. `inlineSource` has no such fallback.
 */
interface InlineVisualCardProps extends InlineVisualContentOptions {
  title?: string
}

/**
 * Completes the props from the metadata, loads the source with them, and then picks one of five
 * outcomes: a notice for HTML pages, nothing, a skeleton, a notice for failures, or the parsed
 * tree.
 */
export function InlineVisualCard(props: InlineVisualCardProps) {
  const t = useT()
  const styles = useStyles()
  const { inlineSource } = props
  // `visualId` may also be the id of the activity that showed the visual.
  const meta = useInlineVisualMetadata(props.visualId)
  // Here the metadata wins over the prop, the reverse of the lines below, because only the
  // metadata can turn the id of an activity into that of its visual. Until there is metadata, the
  // given id is used as it is.
  const visualId = meta?.visualId ?? props.visualId
  const threadId = props.threadId ?? meta?.threadId
  const format = props.format ?? meta?.format
  const title = props.title ?? meta?.title
  const loaded = useInlineVisualContent({ inlineSource, visualId, threadId, format })

  // This comes before the checks of the loading state and passes an empty source until the real
  // one is there. A format that is enough to recognise a page thus leads to the notice without
  // waiting for the source.
  if (isHtmlPage(loaded.state === 'ready' ? loaded.source : '', format)) {
    const hint = t('Open this chat on your computer to see it.')
    return <VisualNotice testID="inline-visual-fallback" icon="computer" title={title} hint={hint} />
  }
  if (loaded.state === 'none') return null
  if (loaded.state === 'loading') {
    return (
      <View testID="inline-visual-loading" style={styles.frame}>
        <SkeletonCard />
      </View>
    )
  }
  // A state other than 'ready' gives null here, just like a source that yields no tree, so failed
  // loading and failed parsing end in the same notice.
  const tree = loaded.state === 'ready' ? parseVisualTreeSource(loaded.source, format) : null
  if (!tree) {
    return (
      <VisualNotice
        testID="inline-visual-unavailable"
        icon="metrics"
        title={title}
        hint={t('Visual unavailable')}
      />
    )
  }
  // A card with a title still gets the frame, because the title is drawn outside the card's own
  // border and the frame holds the two together.
  return (
    // Add a frame, unless the visual is a card, which already has one.
    <View
      testID="inline-visual-tree"
      style={tree.kind === 'card' && !title ? styles.borderlessCard : styles.frame}
    >
      {title && (
        <AppText variant="secondary" numberOfLines={2} role="heading" style={{ fontWeight: weights.title }}>
          {title}
        </AppText>
      )}
      <VisualTree node={tree} />
    </View>
  )
}

/**
 * Shared by the page and failure cases, which differ in icon and hint. An empty title counts as
 * missing and is replaced by the general one.
 */
function VisualNotice(props: { testID: string; icon: IconName; title?: string; hint: string }) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  return (
    <View testID={props.testID} style={styles.notice}>
      <Icon name={props.icon} size={sizes.icon} color={inkSecondary} />
      <View style={styles.noticeText}>
        <AppText variant="uiMedium" numberOfLines={2}>
          {props.title || t('A chart or page')}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {props.hint}
        </AppText>
      </View>
    </View>
  )
}

/**
 * The styles build on each other: `card` adds a border to `borderlessCard`, and `frame` and
 * `notice` add padding and a gap to `card`. A change to the first reaches all of them.
 * `borderlessCard` has no padding, since the card inside brings its own.
 */
const useStyles = themedStyles(colors => {
  const borderlessCard = {
    marginVertical: space.sm,
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  }
  const card = { ...borderlessCard, borderWidth: 1, borderColor: colors.hairline }
  return {
    borderlessCard,
    frame: { ...card, padding: space.md, gap: space.sm },
    notice: { ...card, padding: space.lg, gap: space.lg, flexDirection: 'row', alignItems: 'center' },
    noticeText: { flex: 1, gap: space.xxs },
  }
})
