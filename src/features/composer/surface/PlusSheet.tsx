// A sheet with everything that can be added to a message or set for its chat. A row appears only if its option or
// callback was passed.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { t, useLanguage } from '@/i18n'
import { type LabelWithPhoneVariant, phoneWord } from '@/i18n/localizedLabels'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { haptics } from '@/ui/haptics'
import type { IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { RADIUS_CURVE, radii, space, themedStyles } from '@/ui/theme/theme'
import { limitsLine } from '../attaching/attachmentSizeLimits'
import { CaptureTile, SheetRow } from './plusSheetParts'

/**
 * A controlled switch: the sheet keeps no copy of `on`, so the owner has to pass the new value
 * back after `onChange`. The argument is the state that is wanted, not a signal to flip.
 */
interface ToggleOption {
  on: boolean
  onChange: (on: boolean) => void
}

/**
 * What the owner of the chat offers in the sheet. Leaving out a key removes its row, while an
 * entry without `onPress` still shows its row and value, with no action behind it.
 */
export interface PlusSheetOptions {
  project?: {
    name: string
    /**
     * Used only when `none` is not set. Without a color the tile gets an empty string.
     */
    color?: string
    /** The chat belongs to no project. */
    none?: boolean
    onPress?: () => void
  }
  /**
   * `label` is shown as it comes, so it has to be translated already.
   */
  permission?: { label: string; onPress?: () => void }
  planFirst?: ToggleOption
  createImage?: ToggleOption
  onApps?: () => void
  /** Replaces the composer's own `onSkills`. */
  onSkills?: () => void
}

/**
 * The action callbacks run after `onClose`, within the same press, so they must not count on the
 * sheet still being open. `onClose` itself also runs when the sheet is dismissed without a choice.
 */
interface PlusSheetProps {
  open: boolean
  onClose: () => void
  options?: PlusSheetOptions
  onCamera: () => void
  onPhotos: () => void
  onFiles: () => void
  /** Only passed if the clipboard contains an image. */
  onPaste?: () => void
  onSkills?: () => void
}

/**
 * `satisfies` checks each entry but keeps the exact keys, so `word` below accepts only the names
 * listed here and a misspelled one does not compile.
 */
const WORDS = {
  title: { en: 'Add to chat', zh: '添加到会话' },
  project: { en: 'Add to project', zh: '添加到项目' },
  permissions: { en: 'Permissions', zh: '权限' },
  connectors: { en: 'Connectors', zh: '连接器' },
  skills: { en: 'Skills', zh: '技能' },
} as const satisfies Record<string, LabelWithPhoneVariant>

/**
 * Defined outside the component so that each render hands the sheet the same array.
 */
const DETENTS = [0.65, 0.88] as const

/**
 * The four attachment callbacks stay together in `attachHandlers`. `options` defaults to an empty
 * object, so a caller that sets nothing still gets the tiles, and the cards that depend only on
 * options disappear.
 */
export function PlusSheet({ open, onClose, options = {}, onSkills, ...attachHandlers }: PlusSheetProps) {
  const styles = useStyles()
  const language = useLanguage()
  const word = (name: keyof typeof WORDS) => phoneWord(WORDS[name], language)
  const { project, permission, planFirst, createImage, onApps } = options
  // Decides which callback the row uses and also whether there is a row: with neither callback,
  // `skills` is undefined and the row is left out.
  const skills = options.onSkills ?? onSkills
  /** Closes the sheet before the action opens a picker or another screen. */
  const closeThen = (act: (() => void) | undefined) =>
    act &&
    (() => {
      haptics.selection()
      // The close has to come first and the action has to follow without an await. `PlusMenu`
      // queues a microtask in its `onClose` that looks at whether a choice was handed over. For
      // Photos, the action sets that flag before the microtask runs, so `onLeft` is skipped. If
      // the action came later, the menu would report that nothing else had opened.
      onClose()
      act()
    })
  // Spoken in the row's accessibility label. It is empty only when there is no project entry, and
  // then the row that uses it is not rendered. The visible value has its own shorter Chinese
  // wording for a chat without a project.
  const projectName = project?.none ? t('No project') : (project?.name ?? '')
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={word('title')}
      detents={DETENTS}
      headerLeft={<BackOrCloseButton onPress={onClose} />}
      testID="plus-session-sheet"
    >
      <ScrollView showsVerticalScrollIndicator={false} contentContainerStyle={styles.content}>
        <View style={styles.tiles}>
          <CaptureTile icon="camera" label={t('Camera')} onPress={closeThen(attachHandlers.onCamera)} />
          <CaptureTile icon="image" label={t('Photos')} onPress={closeThen(attachHandlers.onPhotos)} />
          <CaptureTile icon="file" label={t('Files')} onPress={closeThen(attachHandlers.onFiles)} />
          {attachHandlers.onPaste && (
            <CaptureTile icon="copy" label={t('Paste Image')} onPress={closeThen(attachHandlers.onPaste)} />
          )}
        </View>
        <AppText variant="caption" tone="muted" style={CENTERED_TEXT}>
          {limitsLine()}
        </AppText>
        <Card testID="plus-context-card">
          {project && (
            <SheetRow
              icon="folder"
              leading={
                project.none ? undefined : (
                  <ProjectTile name={project.name} color={project.color ?? ''} size={20} />
                )
              }
              label={word('project')}
              value={project.none ? t({ en: 'No project', zh: '无' }) : projectName}
              accessibilityLabel={`${t('Project')}: ${projectName}`}
              onPress={closeThen(project.onPress)}
            />
          )}
          {permission && (
            <SheetRow
              icon="shield"
              label={word('permissions')}
              value={permission.label}
              accessibilityLabel={`${word('permissions')}: ${permission.label}`}
              onPress={closeThen(permission.onPress)}
            />
          )}
        </Card>
        <Card>
          {onApps && (
            <SheetRow
              icon="plug"
              label={word('connectors')}
              accessibilityLabel={`${t('Connected apps')}: ${t('What Tarn can use, for all chats on this computer')}`}
              onPress={closeThen(onApps)}
            />
          )}
          {skills && <SheetRow icon="sparkle" label={word('skills')} onPress={closeThen(skills)} />}
        </Card>
        <Card testID="plus-more-section">
          {planFirst && <ModeRow icon="list" label={t('Plan first')} {...planFirst} />}
          {createImage && (
            <ModeRow
              icon="images"
              label={t('Create image')}
              on={createImage.on}
              onChange={on => {
                // The new value is reported before the sheet closes, so the owner knows the mode
                // by the time `onClose` runs.
                createImage.onChange(on)
                // Turning the mode on ends the visit to the sheet; turning it off leaves the sheet
                // open for another choice. `closeThen` is not used, because nothing else opens
                // afterwards.
                if (on) onClose()
              }}
            />
          )}
        </Card>
      </ScrollView>
    </BottomSheet>
  )
}

/** Rows with dividers between them. Renders nothing if there are no rows. */
function Card({ children, testID }: { children: ReactNode; testID?: string }) {
  // Has to stay above the early return, since React needs the same hooks to run on each render,
  // also when a card goes from no rows to some.
  const styles = useStyles()
  // A single child arrives bare and several arrive as an array, so both are brought into one flat
  // list. Absent rows arrive as undefined or false and are dropped before the index is used. With
  // no connectors but with skills, `[undefined, row]` becomes `[row]`, and the skills row gets
  // index 0 and no divider on top.
  const rows = [children].flat().filter(Boolean)
  if (rows.length === 0) return null
  return (
    <View testID={testID} style={styles.card}>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a card keep their order
        <View key={index} style={index > 0 && styles.divided}>
          {row}
        </View>
      ))}
    </View>
  )
}

/**
 * The whole row and its switch both lead to `onChange`: the switch passes on the value it reports,
 * the row passes the opposite of the value last rendered.
 */
function ModeRow({ icon, label, on, onChange }: ToggleOption & { icon: IconName; label: string }) {
  return (
    <SheetRow
      icon={icon}
      label={label}
      trailing={<TarnSwitch value={on} onValueChange={onChange} accessibilityLabel={label} />}
      onPress={() => {
        haptics.selection()
        onChange(!on)
      }}
    />
  )
}

/**
 * Shared by the sheet and its cards. `overflow: 'hidden'` cuts the rows off at the card's rounded
 * corners, which their own backgrounds would otherwise cover.
 */
const useStyles = themedStyles(colors => ({
  content: { paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.lg },
  tiles: { flexDirection: 'row', gap: space.md },
  card: {
    borderRadius: radii.cardGroup,
    backgroundColor: colors.fillSecondary,
    overflow: 'hidden',
    ...RADIUS_CURVE,
  },
  divided: { borderTopWidth: 1, borderColor: colors.hairline },
}))
