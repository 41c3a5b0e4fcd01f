// The pages of a model picker: the main one, and those that its rows open.
import type { TextKey } from '@/i18n'
import type { ModelPickerState, PickerOption } from '../picker/useModelPicker'

export type Panel = 'main' | 'effort' | 'agents' | 'permissions' | 'accounts' | 'more'
export type SubPanel = Exclude<Panel, 'main'>

export const PANEL_TITLES: Readonly<Record<Panel, TextKey>> = {
  main: 'Choose model',
  effort: 'How hard to think',
  agents: 'Agent',
  permissions: 'Permissions',
  accounts: 'Account',
  more: 'More',
}

type Options = Pick<ModelPickerState, 'options'>

export function effortOption({ options }: Options): PickerOption | undefined {
  return options.find(({ control }) => control === 'slider')
}

/** What has no row of its own on the main page. */
export function moreOptions({ options }: Options): PickerOption[] {
  return options.filter(({ id, control }) => control !== 'slider' && id !== 'access')
}

/** A page that has lost its content gives way to the main one. */
export function panelToShow(panel: Panel, picker: ModelPickerState): Panel {
  const has: Record<Panel, boolean> = {
    main: true,
    effort: effortOption(picker) !== undefined,
    agents: true,
    permissions: picker.access !== undefined,
    accounts: picker.providerAccounts.length > 0,
    more: moreOptions(picker).length > 0,
  }
  return has[panel] ? panel : 'main'
}
