// Suggests apps, Tarnbots, skills and files while the user types "@" and a name.
import { Pressable, View } from 'react-native'
import { useLanguage } from '@/i18n'
import { type LabelWithPhoneVariant, phoneWord } from '@/i18n/localizedLabels'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles } from '@/ui/theme/theme'
import { SuggestionPopover, SuggestionRow } from '../surface/SuggestionPopover'
import { groupMentionCandidates, type MentionCandidate, type MentionCategory } from './mentions'

/**
 * `manage` is the visible text of the button whose accessible name is `browse`.
 */
const WORDS = {
  title: { en: 'Mention apps, assistants, skills, or files', zh: '引用应用、助手、技能或文件' },
  close: { en: 'Close mentions', zh: '关闭引用菜单' },
  nothing: { en: 'No matching mentions', zh: '没有匹配的引用项' },
  manage: { en: 'Manage connected apps', zh: '管理已连接应用' },
  browse: { en: 'Browse apps & skills', zh: '浏览应用与技能' },
  connect: { en: 'Connect', zh: '去连接' },
} as const satisfies Record<string, LabelWithPhoneVariant>

/**
 * The `Record` type makes the compiler demand an entry when a category is added. The order here
 * has no effect on the screen, because `groupMentionCandidates` sets the order of the groups. An
 * icon from this table is used only for a candidate with neither an avatar nor an icon of its own.
 */
const CATEGORIES: Record<MentionCategory, { heading: LabelWithPhoneVariant; icon: IconName }> = {
  app: { heading: { en: 'Connected apps', zh: '已连接应用' }, icon: 'plug' },
  bot: { heading: { en: 'Assistants', zh: '我的助手' }, icon: 'bot' },
  skill: { heading: { en: 'Skills', zh: '技能与指令' }, icon: 'sparkle' },
  file: { heading: { en: 'Project files', zh: '项目文件' }, icon: 'file' },
}

interface MentionPopoverProps {
  /**
   * Used only for the title. It doesn't filter the rows, and an empty query shows the general
   * title instead.
   */
  query: string
  /** Already filtered by the query. */
  candidates: readonly MentionCandidate[]
  /**
   * Compared by id, so a rebuilt candidate object still highlights its row. If the candidate was
   * cut off by the limit per category, no row is highlighted.
   */
  highlighted?: MentionCandidate
  /**
   * Receives the whole candidate. Choosing a row doesn't call `onClose`, so the parent has to hide
   * the popover itself.
   */
  onSelect: (candidate: MentionCandidate) => void
  onClose: () => void
  /**
   * The button for it appears only when there are no candidates. Without this callback, that state
   * shows just the message.
   */
  onBrowseApps?: () => void
  testID?: string
}

/**
 * Keeps no selection or visibility state of its own: the parent decides when it is mounted and
 * which row is highlighted. An app whose `connected` is exactly false gets the "Connect" tag but
 * can still be chosen; an undefined value gets no tag.
 */
export function MentionPopover({
  query,
  candidates,
  highlighted,
  onSelect,
  onClose,
  onBrowseApps,
  testID = 'mention-popover',
}: MentionPopoverProps) {
  const styles = useStyles()
  const language = useLanguage()
  // Each category keeps at most its first four candidates, and empty categories are dropped. Six
  // assistants and one file therefore give two groups with four rows and one row. Because of the
  // dropping, an empty array means that nothing matched at all.
  const groups = groupMentionCandidates(candidates)
  return (
    <SuggestionPopover
      icon="mention"
      title={query ? `@${query}` : phoneWord(WORDS.title, language)}
      closeLabel={phoneWord(WORDS.close, language)}
      onClose={onClose}
      maxHeight={240}
      testID={testID}
    >
      {groups.length === 0 && (
        <View style={styles.nothing}>
          <AppText tone="muted">{phoneWord(WORDS.nothing, language)}</AppText>
          {onBrowseApps && (
            <Pressable
              role="button"
              aria-label={phoneWord(WORDS.browse, language)}
              style={({ pressed }) => [styles.browse, pressed && PRESSED_STYLE]}
              onPress={() => {
                // Runs before `onBrowseApps`, so the parent is told to close the suggestions
                // before the apps are opened.
                onClose()
                onBrowseApps()
              }}
            >
              <Icon name="plug" size={sizes.iconSm} />
              <AppText variant="secondary">{phoneWord(WORDS.manage, language)}</AppText>
            </Pressable>
          )}
        </View>
      )}
      <LazyRows>
        {groups.map(({ category, items }, index) => (
          <View key={category} style={index > 0 && styles.group}>
            <AppText variant="caption" tone="muted" style={styles.heading}>
              {phoneWord(CATEGORIES[category].heading, language)}
            </AppText>
            <LazyRows>
              {items.map(candidate => (
                <SuggestionRow
                  key={candidate.id}
                  highlighted={candidate.id === highlighted?.id}
                  accessibilityLabel={`@${candidate.label}`}
                  icon={
                    candidate.avatar ?? (
                      <Icon name={candidate.icon ?? CATEGORIES[category].icon} size={sizes.iconSm} />
                    )
                  }
                  title={candidate.label}
                  subtitle={candidate.subtitle}
                  tag={
                    category === 'app' && candidate.connected === false && phoneWord(WORDS.connect, language)
                  }
                  onPress={() => onSelect(candidate)}
                />
              ))}
            </LazyRows>
          </View>
        ))}
      </LazyRows>
    </SuggestionPopover>
  )
}

/**
 * `group` draws the line between categories, so it is applied from the second group on; the first
 * would otherwise have a line above it.
 */
const useStyles = themedStyles(colors => ({
  nothing: { alignItems: 'center', gap: space.lg, padding: space.xl },
  browse: {
    minHeight: sizes.touch,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  group: { marginTop: space.md, paddingTop: space.md, borderTopWidth: 1, borderColor: colors.hairline },
  heading: { paddingHorizontal: space.xl, paddingVertical: space.xs },
}))
