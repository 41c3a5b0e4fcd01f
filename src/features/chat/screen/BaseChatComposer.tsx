// The composer of a chat, together with the chat's settings, its mention candidates, and the sheets for model and
// access.
import { type ReactNode, useEffect } from 'react'
import { Keyboard } from 'react-native'
import { appChatTarget } from '@/features/apps/appChatSelection'
import { setModelSheetOpen } from '@/features/composer/api/composerSheetState'
import { Composer, type ComposerProps } from '@/features/composer/Composer'
import type { ComposerContextChip } from '@/features/composer/surface/ContextAndMentionChips'
import { useComputerId } from '@/features/connection/useConnection'
import { ModelChipContext } from '@/features/models/chip/ModelChipButton'
import { PermissionSheet } from '@/features/models/PermissionSheet'
import { ModelSheet } from '@/features/models/sheet/ModelSheet'
import { NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { accessMode, DEFAULT_ACCESS } from '@/features/sessions/choice/agentAccessModes'
import { useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { t } from '@/i18n'
import { pickProject } from '@/ui/projects/newChatProject'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { DictationButton } from './DictationButton'
import { ImageRatioPicker } from './ImageRatioPicker'
import { type ImageGenerationMode, imageModeChipLabel } from './imageGenerationMode'
import { type ProjectAndChat, projectIdUnlessPlaceholder } from './projectAndChat'
import type { ChatSettingSheetName, ChatSettings } from './useChatSettings'
import { useChatSlashCommands } from './useChatSlashCommands'
import { useMentionCandidates } from './useMentionCandidates'

export interface ChatComposerProps {
  projectAndChat: ProjectAndChat
  settings: ChatSettings
  /** The chat's screen is on top. */
  focused: boolean
  onOpenApps: () => void
}

interface BaseChatComposerProps extends ChatComposerProps {
  /** The cards above the text field. */
  children?: ReactNode
  /** Only set for a chat that hasn't started, because its project can't be changed later. */
  onPickProject?: () => void
  /** How this chat sends messages, and what currently prevents sending. */
  composerProps: Omit<ComposerProps, 'draftKey'>
}

/**
 * Draws the composer from `settings`, which is the one source for plan, image, model and access.
 * The chips and the options menu are two views of those same values, so a change through either
 * shows in both. `sheet` holds a single name or null, so the model sheet and the access sheet
 * can't be open together.
 */
export function BaseChatComposer(props: BaseChatComposerProps) {
  const { projectAndChat, settings, focused, onOpenApps, children, onPickProject, composerProps } = props
  const { project, sessionId } = projectAndChat
  const { model, access, plan, image, setImage, sheet, setSheet } = settings
  const computerId = useComputerId()

  // The buttons and the slash command here open a sheet through this function, so that the
  // keyboard is dismissed before the sheet appears. Closing needs no such step and calls
  // `setSheet(null)` directly.
  const openSheet = (settingSheet: ChatSettingSheetName) => {
    Keyboard.dismiss()
    setSheet(settingSheet)
  }
  useEffect(() => {
    // This state lives outside the component, and the access sheet sets it as well as the model
    // sheet. The cleanup resets it when the composer unmounts with a sheet open; otherwise the
    // state would stay true with no sheet on the screen.
    setModelSheetOpen(sheet !== null)
    return () => setModelSheetOpen(false)
  }, [sheet])

  const mentionCandidates = useMentionCandidates(projectIdUnlessPlaceholder(project))
  const commands = useChatSlashCommands({
    projectAndChat,
    model,
    focused,
    openModelSheet: () => openSheet('model'),
    togglePlanFirst: () => plan.change(!plan.on),
  })
  // While `access.mode` is unset, `mode` is falsy too: the permission indicator stays hidden and
  // the permission option reads "Not loaded yet".
  const mode = access.mode && accessMode(access.mode)
  const hasNoProject = project.container === true
  // For a chat without a project, `project` is a placeholder. Only the placeholder of a hub has a name.
  const isHub = hasNoProject && project.name !== ''

  // The order of the pushes is the order of the array: project, then plan, then image.
  const contextChips: ComposerContextChip[] = []
  // A chat that has started gets no `onPickProject` and so no project chip. A placeholder project
  // gets none either, since there would be nothing to remove.
  if (onPickProject && !project.container) {
    contextChips.push({
      id: 'project',
      label: project.name,
      icon: 'folder',
      onPress: onPickProject,
      // Removing the project is a choice of its own: it picks the id that stands for no project.
      onRemove: () => pickProject(NO_PROJECT_ID),
    })
  }
  if (plan.on) {
    contextChips.push({
      id: 'mode:plan',
      label: t('Plan first'),
      icon: 'note',
      onRemove: () => plan.change(false),
    })
  }
  if (image) contextChips.push(imageChip(image, setImage))

  // The context also wraps `children`, so a model chip in a card above the text field opens the
  // same sheet. In the composer's props, later ones win: `commands` override `composerProps`, and
  // the props written out below override both.
  return (
    <ModelChipContext value={{ ...model, onPress: () => openSheet('model') }}>
      {children}
      {image?.choosing && <ImageRatioPicker mode={image} onChange={setImage} />}
      <Composer
        {...composerProps}
        {...commands}
        draftKey={useChatDraftKey(sessionId)}
        appTarget={appChatTarget(computerId, sessionId, 'thread')}
        active={focused}
        mentionCandidates={mentionCandidates}
        contextChips={contextChips}
        permissionIndicator={
          mode && mode.id !== DEFAULT_ACCESS
            ? {
                label: mode.label,
                icon: mode.icon,
                caution: mode.id === 'full-access',
                // Opens the same sheet as the permission option below. That option is also there
                // in the default mode, where this indicator is null.
                onPress: () => openSheet('access'),
              }
            : null
        }
        options={{
          ...(!isHub && {
            project: { name: project.name, color: project.color, none: hasNoProject, onPress: onPickProject },
          }),
          permission: { label: mode?.label ?? t('Not loaded yet'), onPress: () => openSheet('access') },
          planFirst: { on: plan.on, onChange: plan.change },
          createImage: {
            on: image !== null,
            // Turning the mode on starts with the ratio 'auto' and a closed picker. Turning it off
            // stores null, so a ratio picked earlier is lost and the next start is 'auto' again.
            onChange: on => setImage(on ? { ratio: 'auto', choosing: false } : null),
          },
          onApps: onOpenApps,
        }}
        dictation={<DictationButton />}
      />
      <MountOnFirstOpen open={sheet === 'model'}>
        {() => (
          <ModelSheet
            open={sheet === 'model'}
            onClose={() => setSheet(null)}
            projectId={project.id}
            sessionId={sessionId}
          />
        )}
      </MountOnFirstOpen>
      <MountOnFirstOpen open={sheet === 'access'}>
        {() => (
          <PermissionSheet
            open={sheet === 'access'}
            onClose={() => setSheet(null)}
            value={access.mode}
            onSelect={access.choose}
          />
        )}
      </MountOnFirstOpen>
    </ModelChipContext>
  )
}

/**
 * Built only while `image` is set. Both handlers replace the whole mode object through `onChange`,
 * and none changes it in place.
 */
const imageChip = (
  image: ImageGenerationMode,
  onChange: (mode: ImageGenerationMode | null) => void,
): ComposerContextChip => ({
  id: 'mode:image',
  label: imageModeChipLabel(image),
  icon: 'images',
  // Flips only `choosing` and keeps the ratio: the first press shows the ratio picker above the
  // composer, the second hides it.
  onPress: () => onChange({ ...image, choosing: !image.choosing }),
  // Null ends the mode itself, so the chip and the picker disappear and the create image option
  // turns off.
  onRemove: () => onChange(null),
})
