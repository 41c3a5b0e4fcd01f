/*
 * Shows menus, a search field, settings rows, form fields and collapsible parts in their various
 * states. The menu entries are built once at module level, while switches, text and choices live
 * in the state of one component and are passed down as controlled values. Changes therefore last
 * as long as that component stays mounted and are not stored by it. Actions without a visible
 * result here share one empty handler.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Collapsible } from '@/ui/collapse/Collapsible'
import { promptText } from '@/ui/dialogs/TextPromptHost'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { Icon } from '@/ui/icons/Icon'
import { ChoiceMenu } from '@/ui/menus/ChoiceMenu'
import type { ChoiceItem } from '@/ui/menus/menuSections'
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
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

const noop = () => {}
/**
 * The overrides are spread last, so they replace the defaults: "Rename" brings its own `onPress`,
 * while "Pinned" keeps the empty one.
 */
const createChoice = (label: string, overrides: Partial<ChoiceItem> = {}): ChoiceItem => ({
  label,
  onPress: noop,
  ...overrides,
})
/**
 * Covers the kinds of entry side by side: with an icon, selected, disabled and destructive.
 */
const FEW_CHOICES = [
  createChoice('Rename', {
    icon: 'edit',
    // `void` discards what the prompt returns, so the handler itself returns nothing and the name
    // typed is not used.
    onPress: () => void promptText({ title: 'New name', confirm: 'Rename' }),
  }),
  createChoice('Pinned', { icon: 'pin', selected: true }),
  createChoice('Not now', { disabled: true }),
  createChoice('Delete', { icon: 'trash', destructive: true }),
]
/**
 * The four entries above plus seven generated ones make eleven. The index starts at 0, so the
 * labels run from "Action 1" to "Action 7"; being made from the index, they stay distinct.
 */
const MANY_CHOICES = [
  ...FEW_CHOICES,
  ...Array.from({ length: 7 }, (_, i) => createChoice(`Action ${i + 1}`, { icon: 'note' })),
]

/**
 * Leaving out `sheet` gives a popover. The same items can be passed both ways, which lets the long
 * list be compared in its two presentations. The trigger has a minimum height of `sizes.touch`, so
 * the short label still gives a full area to press.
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

export function MenuAndFormExamples() {
  // Starts on, so the switch is first seen in that state.
  const [isOn, setIsOn] = useState(true)
  // Shared by the search field and the "Server" field, so typing in one also changes the other.
  // Give them separate states if they ever need different text.
  const [text, setText] = useState('')
  // Drives the first collapsible part and the icon of its row together. The second part has `open`
  // fixed, so it shows the state of being open from the first render and doesn't react to the row.
  const [open, setOpen] = useState(false)
  // Holds the id of the chosen row. Rows compare their own id with it, so choosing "ask" deselects
  // "auto" without further code, and pressing the selected row again changes nothing.
  const [choice, setChoice] = useState('auto')
  // The "Key" field has a fixed value and an empty change handler, so it keeps showing its error
  // example whatever is typed. The buttons appear in normal, busy, quiet and disabled form, and
  // three of them share the label "Connect" so that the state is what differs.
  return (
    <>
      <ComponentExample name="Menus">
        <ComponentExampleRow>
          <MenuTrigger label="Small menu" items={FEW_CHOICES} />
          <MenuTrigger label="Long menu" items={MANY_CHOICES} />
          <MenuTrigger label="Menu sheet" items={MANY_CHOICES} sheet />
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Search">
        <SearchField value={text} onChangeText={setText} placeholder="Search chats" label="Search" />
      </ComponentExample>
      <ComponentExample name="Settings">
        <View>
          <SettingsHeading first>General</SettingsHeading>
          <SettingsCard>
            <SettingsRow icon="settings" label="Appearance" value="Light" onPress={noop} />
            <SettingsRow
              icon="notifications"
              label="Notifications"
              accessory={
                <TarnSwitch value={isOn} onValueChange={setIsOn} accessibilityLabel="Notifications" />
              }
            />
            <SettingsRow icon="trash" label="Remove this computer" destructive onPress={noop} />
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
          <SettingsButton label="Sign out" tone="destructive" onPress={noop} />
          <SettingsButton label="Save" tone="primary" icon="check" onPress={noop} />
          <SettingsButton label="Save" disabled onPress={noop} />
        </View>
      </ComponentExample>
      <ComponentExample name="Forms">
        <FormField
          label="Server"
          value={text}
          onChangeText={setText}
          placeholder="https://"
          help="Where it runs."
        />
        <FormField label="Key" value="secret" secret onChangeText={noop} error="This key was refused." />
        <PrimaryButton label="Connect" onPress={noop} />
        <PrimaryButton label="Connect" busy onPress={noop} />
        <PrimaryButton label="Later" quiet onPress={noop} />
        <PrimaryButton label="Connect" disabled onPress={noop} />
      </ComponentExample>
      <ComponentExample name="Collapsible">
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
      </ComponentExample>
    </>
  )
}
