// Rows, headings and placeholders in a hub's overview. The rows of its chats are in `ThreadRow`.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import { pullRepo } from '@/tarn/hubs/hubProjects'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { Skeleton, SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeLabels'
import { createPullRequestOpener } from './createPullRequestOpener'
import type { ThreadWithPullRequest } from './hubThreadSections'

/**
 * Supplies the building blocks of the overview's lists: a heading that folds, a text for empty
 * lists, rows for library items and pull requests, and a loading state. They hold no state; what
 * is open, the current time and most press handlers come from the parent. The pull request row is
 * the exception, as it makes its own handler from the URL. Both kinds of rows share one row style
 * and hand their secondary text to `useAccessibilityValue`, whose props go partly on the button
 * and partly on that text.
 */
interface SectionHeaderProps {
  label: string
  open: boolean
  onPress: () => void
}

/**
 * The heading only shows and announces `open`. The parent has to flip it in `onPress` and show or
 * hide the rows below.
 */
export function SectionHeader({ label, open, onPress }: SectionHeaderProps) {
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <RowButton role="button" aria-expanded={open} hitSlop={space.sm} onPress={onPress} style={styles.section}>
      <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
        {label}
      </AppText>
      <Icon name={open ? 'chevronDown' : 'chevronRight'} size={14} color={inkHint} />
    </RowButton>
  )
}

export function EmptyListText({ children }: { children: string }) {
  return (
    <AppText
      variant="secondary"
      tone="inkSecondary"
      style={[CENTERED_TEXT, { paddingVertical: space.xxxl * 2 }]}
    >
      {children}
    </AppText>
  )
}

/**
 * The chevron's slot keeps its width of 14 for files as well, so the icons and names of files and
 * folders line up.
 */
export function LibraryRow({ item, now, onPress }: { item: LibraryItem; now: number; onPress: () => void }) {
  const styles = useStyles()
  const { inkHint, inkSecondary } = useColors()
  const { name, isDir, updatedAt } = item
  // Folders and items with an `updatedAt` of 0 get an empty age, and the label at the end of the
  // row is then left out.
  const age = isDir || updatedAt === 0 ? '' : relativeTime(updatedAt, now)
  const accessibility = useAccessibilityValue(age)
  return (
    <RowButton
      role="button"
      aria-label={name}
      {...accessibility.rowProps}
      onPress={onPress}
      style={styles.row}
    >
      <View style={{ width: 14 }}>{isDir && <Icon name="chevronRight" size={14} color={inkHint} />}</View>
      <Icon name={isDir ? 'folder' : 'file'} size={sizes.iconSmall + 2} color={inkSecondary} />
      <AppText tone="ink" numberOfLines={1} style={styles.grow}>
        {name}
      </AppText>
      {age !== '' && (
        <AppText {...accessibility.valueProps} variant="caption" tone="inkHint" style={tabularNums}>
          {age}
        </AppText>
      )}
    </RowButton>
  )
}

/**
 * The row is named after the pull request; the title of its chat appears only in the line below.
 */
export function PullRow({ thread: { pr, title } }: { thread: ThreadWithPullRequest }) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  // Undefined if the URL isn't a web address. The row then stays readable but is disabled.
  const openPull = createPullRequestOpener(pr)
  // The site's name steps in only when `pullRepo` gives null or undefined. Empty parts are dropped
  // before joining, so an untitled chat leaves no dangling dot: number 12 in a repository shown as
  // `a/b` gives "#12 · a/b".
  const detail = [`#${pr.number}`, pullRepo(pr.url) ?? siteNameOfUrl(pr.url), title]
    .filter(Boolean)
    .join(' · ')
  const accessibility = useAccessibilityValue(detail)
  return (
    <RowButton
      role="link"
      aria-label={pr.title}
      {...accessibility.rowProps}
      disabled={!openPull}
      onPress={openPull}
      style={styles.row}
    >
      <View style={styles.box}>
        <Icon name="branch" size={16} color={inkSecondary} />
      </View>
      <View style={styles.grow}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {pr.title}
        </AppText>
        <AppText
          {...accessibility.valueProps}
          variant="secondary"
          tone="inkSecondary"
          numberOfLines={1}
          style={tabularNums}
        >
          {detail}
        </AppText>
      </View>
    </RowButton>
  )
}

/**
 * Used for both the cards and the rows, so there are four of each. The list never changes, which
 * makes plain numbers fine as keys.
 */
const SKELETON_KEYS = [0, 1, 2, 3]

/**
 * Only the outer view has a role and a label, so loading is announced for the whole block. The
 * cards need at least 4 × 148 = 592 plus gaps; what doesn't fit is clipped, and the negative right
 * margin moves that cut outward by the screen's padding.
 */
export function ProjectOverviewLoadingSkeleton() {
  const t = useT()
  const styles = useStyles()
  return (
    <View role="progressbar" aria-label={t('Loading…')} style={{ gap: space.xl }}>
      <View style={styles.cards}>
        {SKELETON_KEYS.map(key => (
          <SkeletonCard key={key} style={styles.card}>
            <Skeleton width={48} height={14} radius={6} />
            <Skeleton width="85%" height={16} radius={6} />
            <Skeleton width="60%" height={12} radius={6} />
          </SkeletonCard>
        ))}
      </View>
      <View style={{ gap: space.md }}>
        {SKELETON_KEYS.map(key => (
          <SkeletonCard key={key} />
        ))}
      </View>
    </View>
  )
}

/**
 * In `section` and `row` the negative horizontal margin equals the padding. The content thus stays
 * aligned with the column while the pressable area reaches past it, so change both values
 * together.
 */
const useStyles = themedStyles(colors => ({
  section: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: space.xs,
    minHeight: 32,
    marginTop: space.lg,
    marginHorizontal: -space.sm,
    paddingHorizontal: space.sm,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.touch,
    marginHorizontal: -space.md,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
  },
  grow: { flex: 1, minWidth: 0 },
  box: {
    ...centeredSquareStyle(32),
    borderRadius: radii.row,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  cards: { flexDirection: 'row', gap: space.md, overflow: 'hidden', marginRight: -sizes.screenPadding },
  card: { width: 148, height: 88, gap: space.md, justifyContent: 'center', paddingVertical: space.md },
}))
