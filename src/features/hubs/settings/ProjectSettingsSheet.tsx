// The settings of one hub, which people know as a project.
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { type TextKey, useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { ScrollView } from '@/ui/lists/ScrollView'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { SheetTabs } from '@/ui/table/SheetTabs'
import { space } from '@/ui/theme/theme'
import { ProjectIconColorPickerModal } from '../appearance/ProjectIconColorPickerModal'
import { AdvancedTab } from './AdvancedTab'
import { GeneralTab } from './GeneralTab'
import { type DocumentPath, MemoryTab } from './MemoryTab'
import { RepositoriesTab } from './RepositoriesTab'
import type { ProjectSettingsData } from './settingsData'
import { UsageTab } from './UsageTab'
import { useGeneralForm } from './useGeneralForm'
import { useHubActions } from './useHubActions'

const TABS = [
  { id: 'general', label: 'General' },
  { id: 'memory', label: 'Memory' },
  { id: 'repos', label: 'Environment' },
  { id: 'usage', label: 'Usage' },
  { id: 'advanced', label: 'Advanced' },
] as const satisfies readonly { id: string; label: TextKey }[]
type Tab = (typeof TABS)[number]['id']

interface ProjectSettingsSheetProps {
  open: boolean
  /** From `settingsData`. */
  data: ProjectSettingsData | null
  /** Why there is none. */
  error: string | null
  onClose: () => void
  /** Something changed on the computer: `refresh` of `useHub`, which settles when that is known. */
  onUpdated: () => Promise<void>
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
  // All of this outlasts the closing of the sheet: what was typed is there when it is opened again.
  const [tab, setTab] = useState<Tab>('general')
  const [path, setPath] = useState<DocumentPath>('instructions.md')
  const form = useGeneralForm(open, data, onUpdated)
  const actions = useHubActions()
  const [picksLook, setPicksLook] = useState(false)
  const whyMissing = useWhyMissing(data !== null, error)

  const page = (hub: ProjectSettingsData) => {
    switch (tab) {
      case 'general':
        return <GeneralTab shown={{ ...hub, ...form.shown }} form={form} onLook={() => setPicksLook(true)} />
      case 'memory':
        return <MemoryTab hubId={hub.hubId} path={path} onPath={setPath} onUpdated={onUpdated} />
      case 'repos':
        return <RepositoriesTab data={hub} actions={actions} onUpdated={onUpdated} />
      case 'usage':
        return <UsageTab usage={hub.contextUsage} />
      case 'advanced':
        return <AdvancedTab data={hub} {...{ actions, onClose, onUpdated, onDeleted }} />
    }
  }
  const shown = data && { ...data, ...form.shown }
  return (
    <>
      <BottomSheet
        open={open}
        onClose={onClose}
        title={t('Project settings')}
        maxHeight="88%"
        headerLeft={<LeaveButton onPress={onClose} />}
        headerRight={
          data &&
          tab === 'general' && (
            <PillButton label={t('Save')} look="strong" busy={form.isSaving} onPress={form.save} />
          )
        }
      >
        {data ? (
          <>
            <SheetTabs
              sheets={TABS.map(({ label }) => ({ name: t(label) }))}
              selected={TABS.findIndex(({ id }) => id === tab)}
              onSelect={place => setTab(TABS[place]?.id ?? 'general')}
            />
            <ScrollView
              key={tab}
              style={[sheetContent.scroll, styles.scroll]}
              contentContainerStyle={[sheetContent.page, styles.page]}
            >
              {page(data)}
            </ScrollView>
          </>
        ) : whyMissing ? (
          <View style={sheetContent.page}>
            <Missing reason={whyMissing} onRetry={onUpdated} />
          </View>
        ) : (
          <View style={sheetContent.page}>
            <SkeletonCard />
            <SkeletonCard />
          </View>
        )}
      </BottomSheet>
      {shown && (
        <FromFirstOpening open={picksLook}>
          {() => (
            <ProjectIconColorPickerModal
              open={picksLook}
              icon={shown.coordinatorIcon}
              color={shown.coordinatorColor}
              onSelect={({ icon, color }) => form.choose({ coordinatorIcon: icon, coordinatorColor: color })}
              onClose={() => setPicksLook(false)}
            />
          )}
        </FromFirstOpening>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  // All tabs are as high, so that the sheet doesn't jump.
  scroll: { height: 540 },
  page: { paddingTop: space.xl },
})
