// The composer of a chat with all that is the chat's own: its model, its access, what can be mentioned, and the
// sheets that change them.
import { type ReactNode, useEffect } from 'react'
import { Keyboard } from 'react-native'
import { appChatTarget } from '@/features/apps/appChatSelection'
import { Composer, type ComposerProps } from '@/features/composer/Composer'
import { setModelSheetOpen } from '@/features/composer/seams/composerOverlay'
import type { ContextChip } from '@/features/composer/surface/ChipsRow'
import { useComputerId } from '@/features/connection/useConnection'
import { ModelChipContext } from '@/features/models/chip/ModelChip'
import { PermissionSheet } from '@/features/models/PermissionSheet'
import { ModelSheet } from '@/features/models/sheet/ModelSheet'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { accessMode, DEFAULT_ACCESS } from '@/features/sessions/choice/accessModes'
import { useDraftKey } from '@/features/sessions/outgoing'
import { t } from '@/i18n'
import { pickProject } from '@/ui/projects/projectPick'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { type ChatPlace, projectIdOf } from './chatPlaces'
import type { ChatSettings, SettingSheet } from './chatSettings'
import { DictationButton } from './DictationButton'
import { ImageRatioStrip } from './ImageRatioStrip'
import { type ImageMode, imageChipLabel } from './imageMode'
import { useMentionCandidates } from './mentionCandidates'
import { useChatCommands } from './useChatCommands'

export interface ChatComposerProps {
  place: ChatPlace
  settings: ChatSettings
  /** The chat's screen is the one on top. */
  focused: boolean
  onOpenApps: () => void
}

/**
 * `way` leaves out `draftKey` because the component derives it from `place.sessionId`. The props
 * written after `{...way}` in the JSX, such as `active` and `contextChips`, replace any of the
 * same name in `way`.
 */
interface ComposerStackProps extends ChatComposerProps {
  /** The cards that stand above the field. */
  children?: ReactNode
  /** For a chat that has not started: later its project can't be changed. */
  onPickProject?: () => void
  /** How this chat sends, and what holds it back. */
  way: Omit<ComposerProps, 'draftKey'>
}

/**
 * Which sheet is open is a single value in `settings`, so the model sheet and the access sheet
 * can't be open together. Both close by setting it back to null.
 */
export function ComposerStack(props: ComposerStackProps) {
  const { place, settings, focused, onOpenApps, children, onPickProject, way } = props
  const { project, sessionId } = place
  const { model, access, plan, image, setImage, sheet, setSheet } = settings
  const fingerprint = useComputerId()

  // Each way to a sheet goes through here, so that the keyboard is gone before the sheet comes up.
  const open = (which: SettingSheet) => {
    Keyboard.dismiss()
    setSheet(which)
  }
  // Reports any open sheet, not just the one for the model. The cleanup runs before each new value
  // and on unmount, so the flag doesn't stay true when the chat is left with a sheet open.
  useEffect(() => {
    setModelSheetOpen(sheet !== null)
    return () => setModelSheetOpen(false)
  }, [sheet])

  const mentionCandidates = useMentionCandidates(projectIdOf(project))
  const commands = useChatCommands({
    place,
    model,
    focused,
    openModelSheet: () => open('model'),
    flipPlanFirst: () => plan.change(!plan.on),
  })
  // Without a loaded `access.mode` this is falsy: the field then shows no access indicator, and
  // the options say "Not loaded yet".
  const mode = access.mode && accessMode(access.mode)
  // A container named "" gives `none` true and `isCoordinated` false, so the project option is
  // offered. A container with a name makes `isCoordinated` true, and spreading `false` then leaves
  // that option out.
  const none = project.container === true
  // Outside of all projects, only the place of a coordinated one has a name.
  const isCoordinated = none && project.name !== ''

  const contextChips: ContextChip[] = []
  // Needs both a picker and a real project. A chat that has started is given no `onPickProject`,
  // so it gets no chip that could move it.
  if (onPickProject && !project.container) {
    contextChips.push({
      id: 'project',
      label: project.name,
      icon: 'folder',
      onPress: onPickProject,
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

  // Don't return early above this: `useDraftKey` is a hook called inside the JSX, and React needs
  // the same hooks in the same order on every render.
  return (
    <ModelChipContext value={{ ...model, onPress: () => open('model') }}>
      {children}
      {image?.choosing && <ImageRatioStrip mode={image} onChange={setImage} />}
      <Composer
        {...way}
        {...commands}
        draftKey={useDraftKey(sessionId)}
        appTarget={appChatTarget(fingerprint, sessionId, 'thread')}
        active={focused}
        mentionCandidates={mentionCandidates}
        contextChips={contextChips}
        permissionIndicator={
          mode && mode.id !== DEFAULT_ACCESS
            ? {
                label: mode.label,
                icon: mode.icon,
                caution: mode.id === 'full-access',
                onPress: () => open('access'),
              }
            : null
        }
        options={{
          ...(!isCoordinated && {
            project: { name: project.name, color: project.color, none, onPress: onPickProject },
          }),
          permission: { label: mode?.label ?? t('Not loaded yet'), onPress: () => open('access') },
          planFirst: { on: plan.on, onChange: plan.change },
          createImage: {
            on: image !== null,
            // Starts with `choosing: false`, so the ratio strip stays hidden until the chip is
            // pressed. Null takes away both the chip and the strip.
            onChange: on => setImage(on ? { ratio: 'auto', choosing: false } : null),
          },
          onApps: onOpenApps,
        }}
        dictation={<DictationButton />}
      />
      <FromFirstOpening open={sheet === 'model'}>
        {() => (
          <ModelSheet
            open={sheet === 'model'}
            onClose={() => setSheet(null)}
            projectId={project.id}
            sessionId={sessionId}
          />
        )}
      </FromFirstOpening>
      <FromFirstOpening open={sheet === 'access'}>
        {() => (
          <PermissionSheet
            open={sheet === 'access'}
            onClose={() => setSheet(null)}
            value={access.mode}
            onSelect={access.choose}
          />
        )}
      </FromFirstOpening>
    </ModelChipContext>
  )
}

/**
 * Null means that no image is wanted, so removing the chip ends the mode. A press flips only
 * `choosing` and keeps the ratio: `{ ratio: 'auto', choosing: false }` becomes `{ ratio: 'auto',
 * choosing: true }`, which shows the strip, and picking a ratio there sets `choosing` to false
 * again.
 */
const imageChip = (image: ImageMode, onChange: (mode: ImageMode | null) => void): ContextChip => ({
  id: 'mode:image',
  label: imageChipLabel(image),
  icon: 'images',
  onPress: () => onChange({ ...image, choosing: !image.choosing }),
  onRemove: () => onChange(null),
})
