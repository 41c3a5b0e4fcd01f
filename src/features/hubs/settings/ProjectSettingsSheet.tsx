// Settings of one hub. The user interface calls hubs "projects".
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { type TextKey, useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { SpreadsheetTabs } from '@/ui/table/SpreadsheetTabs'
import { space } from '@/ui/theme/theme'
import { ProjectIconColorPickerModal } from '../appearance/ProjectIconColorPickerModal'
import { HubAdvancedSettingsTab } from './HubAdvancedSettingsTab'
import { HubGeneralSettingsTab } from './HubGeneralSettingsTab'
import { type HubMemoryDocumentPath, HubMemoryTab } from './HubMemoryTab'
import { HubRepositoriesTab } from './HubRepositoriesTab'
import { HubUsageTab } from './HubUsageTab'
import type { ProjectSettingsData } from './toProjectSettingsData'
import { useHubGeneralSettingsForm } from './useHubGeneralSettingsForm'
import { useHubSettingsActionRunner } from './useHubSettingsActionRunner'

/**
 * Combines the settings tabs of a hub in one bottom sheet and holds the state that has to outlive
 * a single tab: the selected tab, the selected document, the form and the running actions. Data
 * from the computer comes in as `data`, is overlaid with the unsaved values of the form, and is
 * passed to the selected tab. Changes go to the computer through the form, the action runner or
 * the memory tab, and `onUpdated` then fetches the result. Without `data`, the sheet shows a
 * reason or a skeleton instead of tabs.
 */
const TABS = [
  { id: 'general', label: 'General' },
  { id: 'memory', label: 'Memory' },
  { id: 'repos', label: 'Environment' },
  { id: 'usage', label: 'Usage' },
  { id: 'advanced', label: 'Advanced' },
] as const satisfies readonly { id: string; label: TextKey }[]
/**
 * The ids are independent of the labels: `'repos'` is displayed as “Environment”. A label can
 * change without touching the `switch` in `renderTab`.
 */
type Tab = (typeof TABS)[number]['id']

interface ProjectSettingsSheetProps {
  open: boolean
  /** Returned by `toProjectSettingsData`. */
  data: ProjectSettingsData | null
  /** Why `data` is null. */
  error: string | null
  onClose: () => void
  /**
   * Called after a change on the computer. Pass `refresh` from `useHub`: its promise resolves when the change is
   * visible here.
   */
  onUpdated: () => Promise<void>
  /**
   * Handed on to the Advanced tab alone, which passes it to the card for deleting.
   */
  onDeleted?: () => void
}

export function ProjectSettingsSheet({
  open,
  data,
  error,
  onClose,
  onUpdated,
  onDeleted,
}: ProjectSettingsSheetProps) {
  const t = useT()
  // This state is kept while the sheet is closed, so that typed text is still there when the sheet opens again.
  const [tab, setTab] = useState<Tab>('general')
  // Kept here and not in `HubMemoryTab`, because that tab is unmounted when another one is
  // selected. The user comes back to the document they left.
  const [path, setPath] = useState<HubMemoryDocumentPath>('instructions.md')
  const form = useHubGeneralSettingsForm(open, data, onUpdated)
  // One runner serves both the repositories and the Advanced tab, so it keeps track of an action
  // when the user changes tabs. It also means that linking a project, which runs under the id of
  // that project, disables the control rows in Advanced until it is done.
  const actions = useHubSettingsActionRunner()
  const [isPickerOpen, setIsPickerOpen] = useState(false)
  // Data has priority: once there is some, the tabs are rendered even if `error` is set as well.
  const missingReason = useMissingContentReason(data !== null, error)

  // Takes the data as an argument so that it is known not to be null here; the caller has already
  // checked it.
  const renderTab = (hub: ProjectSettingsData) => {
    switch (tab) {
      case 'general':
        // `form.shown` is spread last, so its values replace those from the computer. If the saved
        // name is “A” and the form shows “B”, the tab displays “B”. Swapping the two would hide
        // what the user types.
        return (
          <HubGeneralSettingsTab
            settings={{ ...hub, ...form.shown }}
            form={form}
            onPickAppearance={() => setIsPickerOpen(true)}
          />
        )
      case 'memory':
        return <HubMemoryTab hubId={hub.hubId} path={path} onPathChange={setPath} onUpdated={onUpdated} />
      case 'repos':
        return <HubRepositoriesTab data={hub} actions={actions} onUpdated={onUpdated} />
      case 'usage':
        return <HubUsageTab usage={hub.contextUsage} />
      case 'advanced':
        return <HubAdvancedSettingsTab data={hub} {...{ actions, onClose, onUpdated, onDeleted }} />
    }
  }
  // The same overlay is needed outside the tab, because the picker is rendered next to the sheet
  // and not inside it. It is null without data, and then there is no picker either.
  const settings = data && { ...data, ...form.shown }
  // Save appears just on the General tab, since the others send their changes through controls of
  // their own. `key={tab}` gives each tab a new scroll view, so that a tab doesn't open at the
  // scroll position of the previous one. An index without a tab falls back to `'general'`.
  // Choosing an icon and color saves both at once, without the Save button.
  return (
    <>
      <BottomSheet
        open={open}
        onClose={onClose}
        title={t('Project settings')}
        maxHeight="88%"
        headerLeft={<BackOrCloseButton onPress={onClose} />}
        headerRight={
          data &&
          tab === 'general' && (
            <PillButton label={t('Save')} variant="strong" busy={form.isSaving} onPress={form.save} />
          )
        }
      >
        {data ? (
          <>
            <SpreadsheetTabs
              sheets={TABS.map(({ label }) => ({ name: t(label) }))}
              selected={TABS.findIndex(({ id }) => id === tab)}
              onSelect={index => setTab(TABS[index]?.id ?? 'general')}
            />
            <ScrollView
              key={tab}
              style={[sheetContentStyles.scroll, styles.scroll]}
              contentContainerStyle={[sheetContentStyles.page, styles.page]}
            >
              {renderTab(data)}
            </ScrollView>
          </>
        ) : missingReason ? (
          <View style={sheetContentStyles.page}>
            <MissingContentNotice reason={missingReason} onRetry={onUpdated} />
          </View>
        ) : (
          <View style={sheetContentStyles.page}>
            <SkeletonCard />
            <SkeletonCard />
          </View>
        )}
      </BottomSheet>
      {settings && (
        <MountOnFirstOpen open={isPickerOpen}>
          {() => (
            <ProjectIconColorPickerModal
              open={isPickerOpen}
              icon={settings.coordinatorIcon}
              color={settings.coordinatorColor}
              onSelect={({ icon, color }) =>
                form.editAndSave({ coordinatorIcon: icon, coordinatorColor: color })
              }
              onClose={() => setIsPickerOpen(false)}
            />
          )}
        </MountOnFirstOpen>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  // All tabs have the same height, so that the sheet doesn't jump.
  scroll: { height: 540 },
  page: { paddingTop: space.xl },
})
