/*
 * Shows the sheets for models and permissions next to effort sliders of different lengths. The
 * model sheets take their project and chat from the workspace, so what they offer depends on its
 * data, whereas the sliders run on a fixed list and local state. Nothing chosen in the sliders or
 * the permission sheet leaves its component.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { EffortSlider } from '@/features/models/effort/EffortSlider'
import { PermissionSheet } from '@/features/models/PermissionSheet'
import { ModelSheet } from '@/features/models/sheet/ModelSheet'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'

/**
 * The order is the order on the slider. `slice(1, 6)` gives the five from "low" to "max", and
 * `slice(1, 4)` gives "low", "medium" and "high".
 */
const EFFORTS = ['minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'ultra']

function EffortSliderExample({ efforts, disabled }: { efforts: string[]; disabled?: boolean }) {
  const { panel } = useColors()
  // Starts on the second option: "medium" for the five-step slider and "low" for the full one. A
  // list with just "high" falls back to its first entry.
  const [value, setValue] = useState(efforts[1] ?? efforts[0] ?? '')
  return (
    <View style={{ padding: space.xl, borderRadius: radii.cardGroup, backgroundColor: panel }}>
      <EffortSlider
        options={efforts.map(effort => ({ value: effort, label: effort }))}
        value={value}
        onChange={setValue}
        disabled={disabled}
      />
    </View>
  )
}

function ModelSheetExamples() {
  const { projects, sessions } = useWorkspace()
  // One value for three sheets means that two can't be open at once, and a single `close` serves
  // them all.
  const [open, setOpen] = useState<'new' | 'chat' | 'permissions' | null>(null)
  const [access, setAccess] = useState<RuntimePermissionMode>('supervised')
  const close = () => setOpen(null)
  const projectId = projects[0]?.id ?? ''
  // Undefined when the workspace has no sessions; the sheet for an existing chat is then left out.
  const chat = sessions[0]
  return (
    <>
      <PrimaryButton label="Model of a new chat" onPress={() => setOpen('new')} />
      <PrimaryButton label="Model of a chat" onPress={() => setOpen('chat')} />
      <PrimaryButton label="Permissions" onPress={() => setOpen('permissions')} />
      <AppText variant="caption">{`${projectId} · ${chat?.id}`}</AppText>
      <ModelSheet open={open === 'new'} onClose={close} projectId={projectId} />
      {chat && (
        <ModelSheet open={open === 'chat'} onClose={close} projectId={chat.projectId} sessionId={chat.id} />
      )}
      <PermissionSheet
        open={open === 'permissions'}
        onClose={close}
        value={access}
        onSelect={async mode => {
          // Updates the local value, so the sheet shows the new mode as selected, and then reports
          // success with `true`.
          setAccess(mode)
          return true
        }}
      />
    </>
  )
}

export function ModelPickerExamples() {
  return (
    <>
      <ComponentExample name="Sheets, from the paired computer">
        <ModelSheetExamples />
      </ComponentExample>
      <ComponentExample name="Effort">
        <EffortSliderExample efforts={EFFORTS.slice(1, 6)} />
        <EffortSliderExample efforts={EFFORTS} />
        <EffortSliderExample efforts={EFFORTS.slice(1, 4)} disabled />
        <EffortSliderExample efforts={['high']} />
      </ComponentExample>
    </>
  )
}
