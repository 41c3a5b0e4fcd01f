// One chat in a hub's overview: its state, its last message, its pull request and its artifacts.
import { Pressable, View } from 'react-native'
import { plainText } from '@/features/markdown/text/plainText'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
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
import { ProjectStatusIcon } from '../ProjectStatusIcon'
import { createPullRequestOpener } from './createPullRequestOpener'
import type { HubArtifact } from './hubArtifacts'
import { type HubOverviewThread, isInactiveThreadState } from './hubThreadSections'

/**
 * Draws one chat as a row that opens on press and toggles its pin on long press, with chips below
 * it for the chat's output. A button behind the content covers the whole entry, and the views
 * above it let touches through except at the pin and the chips. The parent supplies the data, the
 * current time and the callbacks, so the row holds no state. At most this many artifacts get a
 * chip; as the list comes newest first, the older ones are dropped.
 */
const MAX_ARTIFACT_CHIPS = 4
/** Maximum number of characters in the preview. This is longer than any line on the screen. */
const PREVIEW_LENGTH = 300

interface ThreadRowProps {
  thread: HubOverviewThread
  /** Newest first. */
  artifacts: readonly HubArtifact[]
  /**
   * The time that `updatedAt` is compared with for the age label. The label changes only when the
   * parent renders the row with a newer value.
   */
  now: number
  onPress: () => void
  /**
   * Called both by a long press on the row and by the pin button, which gives screen readers a
   * named way to do the same.
   */
  onTogglePin: () => void
  onOpenArtifact: (artifact: HubArtifact) => void
}

/**
 * The order of the children matters: the covering button comes first, so the pin and the chips lie
 * above it and get their own presses. The visible title is hidden from screen readers because that
 * button already carries the name. A chat in the state `waiting` shows a dot in place of its age.
 */
export function ThreadRow(props: ThreadRowProps) {
  const { thread, artifacts, now, onPress, onTogglePin, onOpenArtifact } = props
  const { title, state, preview, pinned, pr, updatedAt } = thread
  const t = useT()
  const styles = useStyles()
  const { accent, muted } = useColors()
  // An empty title also falls back to the generic name, since `||` is used here and not `??`.
  const name = title || t('New chat')
  // The text is cut before the Markdown is removed, so the work stays bounded for a long message.
  // The result can therefore be shorter than the limit, and if it is empty the preview line is
  // left out.
  const previewText = plainText(preview.slice(0, PREVIEW_LENGTH))
  return (
    <View>
      {/* Lies behind the row's other buttons, because screen readers ignore buttons within a button. */}
      <RowButton
        role="button"
        aria-label={name}
        onPress={onPress}
        onLongPress={onTogglePin}
        style={styles.whole}
      />
      <View style={styles.row}>
        <View style={styles.mark}>
          <ProjectStatusIcon state={state} size={16} />
        </View>
        <View style={styles.words}>
          <View style={styles.line}>
            <View aria-hidden style={styles.title}>
              <AppText
                variant="uiMedium"
                tone={isInactiveThreadState(state) ? 'inkSecondary' : 'ink'}
                numberOfLines={1}
              >
                {name}
              </AppText>
            </View>
            <Pressable
              role="button"
              aria-label={pinned ? t('Unpin') : t('Pin')}
              hitSlop={(sizes.touch - PIN_BUTTON_SIZE) / 2}
              onPress={onTogglePin}
              style={({ pressed }) => [styles.pin, pressed && PRESSED_STYLE]}
            >
              <Icon name={pinned ? 'pinFilled' : 'pin'} size={12} color={pinned ? accent : muted} />
            </Pressable>
            <View style={styles.end}>
              {state === 'waiting' ? (
                <View style={styles.dot} />
              ) : (
                <AppText variant="caption" tone="inkHint" style={tabularNums}>
                  {relativeTime(updatedAt, now)}
                </AppText>
              )}
            </View>
          </View>
          {previewText !== '' && (
            <View style={styles.untouched}>
              <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
                {previewText}
              </AppText>
            </View>
          )}
        </View>
      </View>
      {(pr || artifacts.length > 0) && (
        <View style={styles.attached}>
          <View style={styles.elbow} />
          <View style={styles.chips}>
            {pr && (
              <OutputChip
                role="link"
                icon="branch"
                label={pr.title}
                text={t('{n} PR', { n: 1 })}
                onPress={createPullRequestOpener(pr)}
              />
            )}
            {artifacts.slice(0, MAX_ARTIFACT_CHIPS).map(artifact => (
              <OutputChip
                key={artifact.id}
                role="button"
                icon="file"
                label={artifact.title}
                text={artifact.title}
                onPress={() => onOpenArtifact(artifact)}
              />
            ))}
          </View>
        </View>
      )}
    </View>
  )
}

interface OutputChipProps {
  role: 'link' | 'button'
  icon: IconName
  /**
   * The name that screen readers get. It can say more than `text`, which is what the chip shows.
   */
  label: string
  text: string
  /**
   * When this is undefined the chip is still drawn but disabled, as for a pull request whose URL
   * isn't a web address.
   */
  onPress?: () => void
}

/**
 * The role also picks the look: a link gets a slightly larger icon in the secondary ink, a button
 * a smaller one in the accent color.
 */
function OutputChip({ role, icon, label, text, onPress }: OutputChipProps) {
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  // The visible text is passed on as a value only if it differs from the label. A pull request
  // chip is labeled with its title and shows a count, so it has both; an artifact chip uses its
  // title twice and would otherwise repeat it.
  const accessibility = useAccessibilityValue(text === label ? undefined : text)
  return (
    <Pressable
      role={role}
      aria-label={label}
      {...accessibility.rowProps}
      disabled={!onPress}
      onPress={onPress}
      hitSlop={space.xs}
      style={({ pressed }) => [styles.chip, pressed && PRESSED_STYLE]}
    >
      <Icon name={icon} size={role === 'link' ? 13 : 12} color={role === 'link' ? inkSecondary : accent} />
      <AppText
        {...accessibility.valueProps}
        variant="caption"
        tone="ink"
        numberOfLines={1}
        style={{ flexShrink: 1 }}
      >
        {text}
      </AppText>
    </Pressable>
  )
}

/**
 * The elbow is placed from this width too: it starts at 20 / 2 - 1 = 9 and is 10 wide, so its
 * vertical line hangs below the middle of the status icon.
 */
const STATUS_ICON_WIDTH = 20
/**
 * Smaller than a full touch target, so `hitSlop` adds half of the difference on each side. The
 * vertical margin of (22 - 28) / 2 = -3 lets the button take up 28 - 6 = 22, the minimum height of
 * the title line, so it doesn't make the line taller.
 */
const PIN_BUTTON_SIZE = 28

/**
 * `box-none` lets a container's own area pass touches on while its children still get them; `none`
 * does so for the whole subtree. A new view above the covering button needs one of the two, or
 * presses on it no longer open the chat. `whole` reaches `space.md` past the content on both
 * sides, so the pressed area is wider than the text.
 */
const useStyles = themedStyles(colors => ({
  whole: {
    position: 'absolute',
    top: 0,
    right: -space.md,
    bottom: 0,
    left: -space.md,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
  },
  row: {
    flexDirection: 'row',
    gap: space.md,
    minHeight: sizes.touch,
    paddingVertical: space.md,
    pointerEvents: 'box-none',
  },
  untouched: { pointerEvents: 'none' },
  mark: {
    width: STATUS_ICON_WIDTH,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  words: { flex: 1, minWidth: 0, gap: space.xxs, pointerEvents: 'box-none' },
  line: { flexDirection: 'row', alignItems: 'center', minHeight: 22, pointerEvents: 'box-none' },
  title: { flexShrink: 1, pointerEvents: 'none' },
  pin: { ...centeredSquareStyle(PIN_BUTTON_SIZE), marginVertical: (22 - PIN_BUTTON_SIZE) / 2 },
  end: { flexGrow: 1, alignItems: 'flex-end', paddingLeft: space.md, pointerEvents: 'none' },
  dot: { width: 8, height: 8, borderRadius: radii.pill, backgroundColor: colors.accent },
  attached: { flexDirection: 'row', paddingBottom: space.md, pointerEvents: 'box-none' },
  elbow: {
    width: STATUS_ICON_WIDTH / 2,
    height: 16,
    marginLeft: STATUS_ICON_WIDTH / 2 - 1,
    marginTop: -space.xs,
    borderLeftWidth: 1.5,
    borderBottomWidth: 1.5,
    borderBottomLeftRadius: 6,
    borderColor: colors.hairline,
    pointerEvents: 'none',
  },
  chips: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.sm,
    paddingLeft: space.md,
    pointerEvents: 'box-none',
  },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    maxWidth: '100%',
    minHeight: 26,
    paddingHorizontal: space.md,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
