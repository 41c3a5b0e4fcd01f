// Text field for a new chat on the computer. Submitting it doesn't send a message: it opens the new chat with the text
// as its draft.
import { type Ref, useRef, useState, useSyncExternalStore } from 'react'
import { Pressable, View } from 'react-native'
import { homeProject } from '@/features/sessions/chatProject'
import { useDraftMessageOptions } from '@/features/sessions/draftMessageOptions'
import { outgoingMessageManager, useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AnchoredPopover, type AnchorRect, measureAnchor } from '@/ui/menus/AnchoredPopover'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { passProjectToNewChatScreen } from '@/ui/projects/newChatProject'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import {
  centeredCircleStyle,
  panelBoxStyle,
  radii,
  sizes,
  space,
  themedStyles,
  typography,
  useColors,
} from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

/**
 * The parent owns the text, so clearing the field after submitting also goes through
 * `onChangeText`. The selected project and its freshness are kept here.
 */
interface StartChatFieldProps {
  computerName: string
  /** Without the projects that are hidden on this phone. */
  projects: readonly Project[]
  online: boolean
  text: string
  onChangeText: (text: string) => void
  onFocusChange: (focused: boolean) => void
  onOpenWakeSheet: () => void
  inputRef: Ref<TextInputHandle>
}

/**
 * Decides which project the next chat gets from three sources: a pick made here, the project of a
 * started draft, or the first project in the list. The picker shows the same `selected` that
 * `openChat` works with, so the user sees the result before submitting.
 */
export function StartChatField(props: StartChatFieldProps) {
  const {
    computerName: name,
    projects,
    online,
    text,
    onChangeText,
    onFocusChange,
    onOpenWakeSheet,
    inputRef,
  } = props
  const t = useT()
  const styles = useStyles()
  const { paper } = useColors()
  const draftKey = useChatDraftKey()
  // The last project picked here, or null. It outlives `isSelectionNew`: once the draft is empty
  // again, this id is used once more as the default.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  /** False after the selection was passed to the new chat, because the user may select another project there. */
  const [isSelectionNew, setSelectionNew] = useState(false)
  const { drafts } = outgoingMessageManager
  // The snapshot is a boolean, so edits to the draft re-render this component only when it changes
  // between empty and not empty. `subscribe` is passed without its object, so it has to work
  // without `this`.
  const hasDraft = useSyncExternalStore(drafts.subscribe, () => drafts.hasDraftContent(draftKey))
  const { projectId: draftProjectId } = useDraftMessageOptions(draftKey)
  // A draft that the user has already started keeps its project, unless the user selected one here.
  const isDraftProject = !isSelectionNew && hasDraft
  // Say the projects are A and B, and the draft belongs to A. Without a new pick, `homeProject`
  // decides from the draft's project id. Picking B makes `isDraftProject` false, and `find`
  // returns B. With no draft and no pick, or with an id that is no longer listed, the result is
  // the first project.
  const selected = isDraftProject
    ? homeProject(projects, draftProjectId)
    : (projects.find(({ id }) => id === selectedId) ?? projects[0])

  // Runs for both the send key and the round button. `isDraftProject` and `selected` are values
  // from the last render, so text appended to the draft below doesn't change them during this
  // call.
  const openChat = () => {
    // Returns with the text and the selection untouched, so the user can submit again once the
    // computer is back.
    if (!online) {
      onOpenWakeSheet()
      return
    }
    // Blank input adds nothing, but the chat still opens. Other text is appended as typed, since
    // `trim` is only used for the check.
    if (text.trim()) {
      drafts.appendToDraft(draftKey, text)
      onChangeText('')
    }
    haptics.send()
    openNewChat()
    // Skipped for a draft that keeps its own project, which would otherwise be replaced by a value
    // the user didn't pick here. It is also skipped if there is no project at all.
    if (selected && !isDraftProject) passProjectToNewChatScreen(selected.id)
    // Reset only after the handover. Left at true, the old pick would override the draft's project
    // on the next submit, even if the user had changed it in the chat.
    setSelectionNew(false)
  }
  // Sets both states in one event. Picking the project that is already shown still matters: it
  // marks the selection as new, so it takes precedence over the draft's project.
  const selectProject = (id: string) => {
    setSelectedId(id)
    setSelectionNew(true)
  }
  return (
    <View style={{ gap: space.md }}>
      {projects.length > 0 && (
        <ProjectPicker projects={projects} selected={selected} onSelect={selectProject} />
      )}
      <View style={styles.capsule}>
        <AppTextInput
          ref={inputRef}
          value={text}
          onChangeText={onChangeText}
          accessibilityLabel={t('Start a chat')}
          placeholder={t('Start a chat on {name}…', { name })}
          returnKeyType="send"
          onSubmitEditing={openChat}
          onFocus={() => onFocusChange(true)}
          onBlur={() => onFocusChange(false)}
          style={styles.field}
        />
        <Pressable
          role="button"
          aria-label={t('Start a chat')}
          hitSlop={space.xs}
          onPress={openChat}
          style={({ pressed }) => [styles.send, !online && { opacity: 0.45 }, pressed && PRESSED_STYLE]}
        >
          <Icon name="send" size={18} color={paper} />
        </Pressable>
      </View>
    </View>
  )
}

/**
 * `projects` holds at least one entry, as the parent hides the picker otherwise. `selected` can
 * still be undefined, so comparisons with its id use `?.` and then match no row.
 */
interface ProjectPickerProps {
  projects: readonly Project[]
  /** Undefined if the new chat has no project. */
  selected: Project | undefined
  onSelect: (id: string) => void
}

function ProjectPicker({ projects, selected, onSelect }: ProjectPickerProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary, accent } = useColors()
  const pillRef = useRef<ViewHandle>(null)
  // "app" on "main" reads "app · main", and an empty branch leaves "app". A draft without a
  // project gets the prompt to choose one, so the pill is never blank.
  const projectText = selected
    ? [selected.name, selected.branch].filter(Boolean).join(' · ')
    : t('Choose project')
  const accessibility = useAccessibilityValue(projectText)
  // Holds both the position and the open state: null is closed. Closing the menu therefore drops
  // the old position, and the next tap measures again.
  const [anchor, setAnchor] = useState<AnchorRect | null>(null)
  const open = async () => {
    haptics.selection()
    // The pill may have moved since the last tap, so it is measured each time. The fixed rectangle
    // stands in when measuring yields nothing; without it the anchor would stay null and the menu
    // wouldn't open.
    setAnchor((await measureAnchor(pillRef)) ?? { x: sizes.screenPadding, y: 260, width: 200, height: 34 })
  }
  return (
    <>
      <Pressable
        ref={pillRef}
        role="button"
        aria-label={t('Select project')}
        {...accessibility.rowProps}
        hitSlop={space.xs}
        onPress={() => void open()}
        style={({ pressed }) => [styles.pill, pressed && PRESSED_STYLE]}
      >
        <Icon name="folder" size={sizes.iconSm} color={inkSecondary} />
        <AppText
          {...accessibility.valueProps}
          variant="secondary"
          numberOfLines={1}
          style={{ flexShrink: 1 }}
        >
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
        <LazyRows>
          {projects.map((project, index) => (
            <RowButton
              key={project.id}
              role="button"
              {...toggleProps(project.id === selected?.id)}
              onPress={() => {
                haptics.selection()
                // Closes this menu before the parent updates its selection. Both are state updates
                // in the same press, so the pill's new text and the closing menu belong together.
                setAnchor(null)
                onSelect(project.id)
              }}
              style={[styles.project, index > 0 && styles.next]}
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
              {project.id === selected?.id && <Icon name="check" size={18} color={accent} />}
            </RowButton>
          ))}
        </LazyRows>
      </AnchoredPopover>
    </>
  )
}

/**
 * Diameter of the round send button. The capsule's minimum height is 52, which leaves 16 points of
 * height around it.
 */
const BUTTON_SIZE = 36

/**
 * `field` and the pill's text are allowed to shrink, which keeps the send button and the chevron
 * in view when the text is long. `next` adds a line above every project except the first, so the
 * list has separators but no line at its top.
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
    ...panelBoxStyle(colors, radii.sheet),
  },
  // No outline, because the capsule around the field already looks like its border.
  field: { flex: 1, minWidth: 0, outlineWidth: 0, ...typography.ui, color: colors.ink },
  send: { ...centeredCircleStyle(BUTTON_SIZE), backgroundColor: colors.ink },
}))
