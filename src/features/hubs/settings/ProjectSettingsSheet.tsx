// The settings of one hub, which people know as a project.
import { useState } from 'react'
import { ScrollView, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { SheetTabs } from '@/ui/table/SheetTabs'
import { GeneralTab } from './GeneralTab'
import type { ProjectSettingsData } from './settingsData'
import { useGeneralForm } from './useGeneralForm'

const TABS = [{ id: 'general', label: 'General' }] as const satisfies readonly {
  id: string
  label: TextKey
}[]
const HEIGHT = 540

export interface ProjectSettingsSheetProps {
  open: boolean
  /** From `settingsData`. */
  data: ProjectSettingsData | null
  onClose: () => void
  /** Something changed on the computer: `refresh` of `useHub`, which settles when that is known. */
  onUpdated: () => Promise<void>
  onDeleted?: () => void
}

export function ProjectSettingsSheet({ open, data, onClose, onUpdated }: ProjectSettingsSheetProps) {
  const t = useT()
  const [tab, setTab] = useState(0)
  const form = useGeneralForm(data?.hubId ?? '', onUpdated)
  const isGeneral = TABS[tab]?.id === 'general'
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('Project settings')}
      maxHeight="88%"
      headerLeft={<LeaveButton onPress={onClose} />}
      headerRight={
        data && isGeneral ? (
          <PillButton label={t('Save')} look="strong" busy={form.isSaving} onPress={form.save} />
        ) : null
      }
    >
      {data ? (
        <>
          <SheetTabs
            sheets={TABS.map(({ label }) => ({ name: t(label) }))}
            selected={tab}
            onSelect={setTab}
          />
          <ScrollView
            style={[sheetContent.scroll, { height: HEIGHT }]}
            contentContainerStyle={[sheetContent.page, { paddingTop: 16 }]}
            keyboardShouldPersistTaps="handled"
          >
            {isGeneral && <GeneralTab shown={{ ...data, ...form.touched }} form={form} />}
          </ScrollView>
        </>
      ) : (
        <View style={sheetContent.page}>
          <SkeletonCard />
          <SkeletonCard />
        </View>
      )}
    </BottomSheet>
  )
}
