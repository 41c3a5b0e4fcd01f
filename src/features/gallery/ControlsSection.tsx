/*
 * Shows menus, search, settings rows, form fields and collapsible areas with working local state.
 * ControlsSection holds that state and passes it down, so switches, choices and text fields react
 * to input, while most buttons end in an empty handler. The menus are built from two shared lists
 * of actions, one short and one long, so that the same items can be compared in different
 * presentations.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Collapsible } from '@/ui/collapse/Collapsible'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { Icon } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import type { ChoiceItem } from '@/ui/menus/choices'
import { SearchField } from '@/ui/search/SearchField'
import {
  SettingsButton,
  SettingsCard,
  SettingsChoiceRow,
  SettingsHeading,
  SettingsNote,
} from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'
import { Specimen, SpecimenRow } from './Specimen'

const nothing = () => {}
/**
 * Fills in an empty handler, so an entry needs to name just what sets it apart. Fields in more
 * win, including onPress.
 */
const action = (label: string, more: Partial<ChoiceItem> = {}): ChoiceItem => ({
  label,
  onPress: nothing,
  ...more,
})
/**
 * One entry for each look of a menu item: with an icon, selected, disabled and destructive. MANY
 * starts with the same four.
 */
const FEW = [
  action('Rename', {
    icon: 'edit',
    // Opens a real prompt. void drops the promise, so the handler returns nothing and the name
    // that is entered isn't used.
    onPress: () => void promptText({ title: 'New name', confirm: 'Rename' }),
  }),
  action('Pinned', { icon: 'pin', selected: true }),
  action('Not now', { disabled: true }),
  action('Delete', { icon: 'trash', destructive: true }),
]
/**
 * Four entries from FEW plus "Action 1" to "Action 7" make eleven, for comparing a long menu with
 * the short one.
 */
const MANY = [...FEW, ...Array.from({ length: 7 }, (_, i) => action(`Action ${i + 1}`, { icon: 'note' }))]

/**
 * Leaving out sheet gives a popover. The label is both the name of the menu and the visible text,
 * and the minimum height keeps the touch area large enough although the text is small.
 */
function MenuTrigger({ label, sheet, items }: { label: string; sheet?: boolean; items: ChoiceItem[] }) {
  return (
    <ChoiceMenu label={label} actions={items} presentation={sheet ? 'sheet' : 'popover'}>
      <View style={{ minHeight: sizes.touch, justifyContent: 'center' }}>
        <AppText tone="accent">{label}</AppText>
      </View>
    </ChoiceMenu>
  )
}

export function ControlsSection() {
  // Controls the notifications switch. The row itself has no onPress, so the switch is what
  // changes the value.
  const [on, setOn] = useState(true)
  // Shared by the search field and the "Server" field: text typed into one appears in the other.
  // The "Key" field has a fixed value and an empty handler, so it keeps its content whatever is
  // typed.
  const [text, setText] = useState('')
  // Belongs to the first Collapsible and also picks the icon of the row above it. The second one
  // is open from its first render and never toggles, which shows the state without an animation
  // from closed to open being triggered here.
  const [open, setOpen] = useState(false)
  // Holds the id of the selected row, 'auto' or 'ask'. Both rows compare themselves with it, so
  // exactly one is selected at a time.
  const [choice, setChoice] = useState('auto')
  return (
    <>
      <Specimen name="Menus">
        <SpecimenRow>
          <MenuTrigger label="Small menu" items={FEW} />
          <MenuTrigger label="Long menu" items={MANY} />
          <MenuTrigger label="Menu sheet" items={MANY} sheet />
        </SpecimenRow>
      </Specimen>
      <Specimen name="Search">
        <SearchField value={text} onChangeText={setText} placeholder="Search chats" label="Search" />
      </Specimen>
      <Specimen name="Settings">
        <View>
          <SettingsHeading first>General</SettingsHeading>
          <SettingsCard>
            <SettingsRow icon="settings" label="Appearance" value="Light" onPress={nothing} />
            <SettingsRow
              icon="notifications"
              label="Notifications"
              accessory={<TarnSwitch value={on} onValueChange={setOn} accessibilityLabel="Notifications" />}
            />
            <SettingsRow icon="trash" label="Remove this computer" destructive onPress={nothing} />
          </SettingsCard>
          <SettingsNote>These settings stay on this phone.</SettingsNote>
          <SettingsNote tone="error">The computer didn't answer.</SettingsNote>
          <SettingsHeading>Access</SettingsHeading>
          <ChoiceCard>
            {['auto', 'ask'].map(id => (
              <SettingsChoiceRow
                key={id}
                label={id === 'auto' ? 'Auto' : 'Ask first'}
                hint="Routine work runs; risky steps ask first"
                selected={choice === id}
                onPress={() => setChoice(id)}
              />
            ))}
          </ChoiceCard>
          <SettingsButton label="Sign out" tone="destructive" onPress={nothing} />
          <SettingsButton label="Save" tone="primary" icon="check" onPress={nothing} />
          <SettingsButton label="Save" disabled onPress={nothing} />
        </View>
      </Specimen>
      <Specimen name="Forms">
        <FormField
          label="Server"
          value={text}
          onChangeText={setText}
          placeholder="https://"
          help="Where it runs."
        />
        <FormField label="Key" value="secret" secret onChangeText={nothing} error="This key was refused." />
        <PrimaryButton label="Connect" onPress={nothing} />
        <PrimaryButton label="Connect" busy onPress={nothing} />
        <PrimaryButton label="Later" quiet onPress={nothing} />
        <PrimaryButton label="Connect" disabled onPress={nothing} />
      </Specimen>
      <Specimen name="Collapsible">
        <SettingsRow
          label="Where is the code?"
          onPress={() => setOpen(!open)}
          accessory={<Icon name={open ? 'close' : 'chevronDown'} size={18} />}
        />
        <Collapsible open={open}>
          <AppText tone="muted" style={{ paddingBottom: space.lg }}>
            Open Tarn on your computer and choose “Connect a phone”. 在电脑上打开 Tarn，选择“连接手机”。
          </AppText>
        </Collapsible>
        <Collapsible open>
          <AppText tone="muted">This one starts open.</AppText>
        </Collapsible>
      </Specimen>
    </>
  )
}
