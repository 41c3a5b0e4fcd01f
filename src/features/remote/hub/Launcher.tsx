// Begins a chat on the computer, in a project of choice. It only prepares it: the chat's composer sends.
import { type Ref, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { openNewChat } from '@/features/shell/navigate'
import { useT } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { AnchoredPopover, type AnchorRect, measureAnchor } from '@/ui/menus/AnchoredPopover'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { PRESSED } from '@/ui/pressed'
import { pickForOpening } from '@/ui/projects/projectPick'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { disc, panel, radii, sizes, space, themedStyles, typography, useColors } from '@/ui/theme/theme'
import { toggleState } from '@/ui/toggleState'

/**
 * The field is controlled from outside: the parent holds `text` and also learns about focus. Only
 * the project choice lives in this component.
 */
interface LauncherProps {
  computerName: string
  /** Those that this phone shows. */
  projects: readonly Project[]
  /**
   * When false, submitting calls `onWake` instead of opening a chat. The button is dimmed but
   * stays pressable, because that press is how the user gets there.
   */
  online: boolean
  text: string
  onText: (text: string) => void
  onFocusChange: (focused: boolean) => void
  onWake: () => void
  field: Ref<TextInputHandle>
}

export function Launcher(props: LauncherProps) {
  const { computerName: name, projects, online, text, onText, onFocusChange, onWake, field } = props
  const t = useT()
  const styles = useStyles()
  const { paper } = useColors()
  const draft = useDraftKey()
  // Null means that the user hasn't picked a project here. `launch` relies on that difference, so
  // the fallback below must not be written back into this state.
  const [chosenId, setChosenId] = useState<string | null>(null)
  // Falls back to the first project if nothing was picked or if the picked one has left the list.
  // With an empty list it is undefined, and then no pill is drawn and no project is handed over.
  const chosen = projects.find(({ id }) => id === chosenId) ?? projects[0]

  // Shared by the keyboard's send key and the round button. It stores the text as a draft, opens
  // the new chat and, where allowed, hands over the project.
  const launch = () => {
    // Leaves before anything is touched, so the typed text is still in the field after the
    // computer has been woken.
    if (!online) {
      onWake()
      return
    }
    const { drafts } = outgoing
    // What is half written there has its own project.
    const moves = chosenId !== null || !drafts.hasWords(draft)
    // `moves` has to be settled before this step, because the text added here would otherwise
    // count as words already in the draft. For example, with no pick and an empty draft, `moves`
    // is true and the first project is handed over; with no pick and a draft that has words, it is
    // false and the draft's project stays.
    if (text.trim()) {
      // `trim` only decides whether there is anything to add. The text goes in as typed, with its
      // outer spaces. Blank input is neither added nor cleared, but the chat still opens.
      drafts.addToDraft(draft, text)
      onText('')
    }
    haptics.send()
    openNewChat()
    if (chosen && moves) pickForOpening(chosen.id)
  }
  return (
    <View style={{ gap: space.md }}>
      {chosen && <ProjectPill projects={projects} chosen={chosen} onChoose={setChosenId} />}
      <View style={styles.capsule}>
        <AppTextInput
          ref={field}
          value={text}
          onChangeText={onText}
          accessibilityLabel={t('Start a chat')}
          placeholder={t('Start a chat on {name}…', { name })}
          returnKeyType="send"
          onSubmitEditing={launch}
          onFocus={() => onFocusChange(true)}
          onBlur={() => onFocusChange(false)}
          style={styles.field}
        />
        <Pressable
          role="button"
          aria-label={t('Start a chat')}
          hitSlop={space.xs}
          onPress={launch}
          style={({ pressed }) => [styles.send, !online && { opacity: 0.45 }, pressed && PRESSED]}
        >
          <Icon name="send" size={18} color={paper} />
        </Pressable>
      </View>
    </View>
  )
}

/**
 * `chosen` is required here because `Launcher` renders the pill only when it has found a project.
 */
interface ProjectPillProps {
  projects: readonly Project[]
  chosen: Project
  onChoose: (id: string) => void
}

/**
 * Shows the current project and opens a menu to change it. The choice is reported through
 * `onChoose`; the pill changes when the parent passes a new `chosen` back.
 */
function ProjectPill({ projects, chosen, onChoose }: ProjectPillProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary, accent } = useColors()
  const pill = useRef<ViewHandle>(null)
  // A project "app" on branch "main" reads "app · main". An empty branch is filtered out, which
  // leaves just "app".
  const projectText = [chosen.name, chosen.branch].filter(Boolean).join(' · ')
  const spoken = useSpokenValue(projectText)
  // Doubles as the open state of the menu: a rectangle means open, null means closed. There is no
  // second flag that could disagree with it.
  const [anchor, setAnchor] = useState<AnchorRect | null>(null)
  const open = async () => {
    haptics.selection()
    // Measuring is asynchronous, so the menu opens only once the position is known. If there is no
    // measurement, a fixed rectangle near the left edge takes its place; storing null here would
    // leave the menu closed after the tap.
    setAnchor((await measureAnchor(pill)) ?? { x: sizes.screenPadding, y: 260, width: 200, height: 34 })
  }
  return (
    <>
      <Pressable
        ref={pill}
        role="button"
        aria-label={t('Select project')}
        {...spoken.row}
        hitSlop={space.xs}
        onPress={() => void open()}
        style={({ pressed }) => [styles.pill, pressed && PRESSED]}
      >
        <Icon name="folder" size={sizes.iconSm} color={inkSecondary} />
        <AppText {...spoken.value} variant="secondary" numberOfLines={1} style={{ flexShrink: 1 }}>
          {projectText}
        </AppText>
        {projects.length > 1 && <Icon name="chevronDown" size={12} color={inkSecondary} />}
      </Pressable>
      <AnchoredPopover
        open={anchor !== null}
        onClose={() => setAnchor(null)}
        anchor={anchor}
        label={t('Select project')}
        backdropLabel={t('Select project')}
        preferredPlacement="bottom"
        align="start"
        width={252}
      >
        <Rows>
          {projects.map((project, place) => (
            <RowButton
              key={project.id}
              role="button"
              {...toggleState(project.id === chosen.id)}
              onPress={() => {
                haptics.selection()
                // Closes the menu even if the project that is already chosen is tapped again. In
                // that case the tap still counts as an explicit pick, since `onChoose` stores the
                // id.
                setAnchor(null)
                onChoose(project.id)
              }}
              style={[styles.project, place > 0 && styles.next]}
            >
              <Icon name="folder" size={18} color={inkSecondary} />
              <View style={{ flex: 1, minWidth: 0 }}>
                <AppText tone="ink" numberOfLines={1}>
                  {project.name}
                </AppText>
                {project.branch !== '' && (
                  <AppText variant="caption" tone="muted" numberOfLines={1}>
                    {project.branch}
                  </AppText>
                )}
              </View>
              {project.id === chosen.id && <Icon name="check" size={18} color={accent} />}
            </RowButton>
          ))}
        </Rows>
      </AnchoredPopover>
    </>
  )
}

/**
 * Diameter of the send button. It is 16 points less than the capsule's minimum height of 52, so it
 * doesn't make the capsule grow.
 */
const BUTTON = 36

/**
 * In the pill, `maxWidth` together with the text's `flexShrink` truncates a long project name and
 * keeps the icons visible. `next` draws its line on top of a row and is skipped for the first one,
 * so lines appear only between rows.
 */
const useStyles = themedStyles(colors => ({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: space.sm,
    maxWidth: '100%',
    height: 34,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  project: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  next: { borderTopWidth: 1, borderTopColor: colors.hairline },
  capsule: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 52,
    paddingLeft: space.xl,
    paddingRight: space.md,
    ...panel(colors, radii.sheet),
  },
  // The capsule shows the focus.
  field: { flex: 1, minWidth: 0, outlineWidth: 0, ...typography.ui, color: colors.ink },
  send: { ...disc(BUTTON), backgroundColor: colors.ink },
}))
