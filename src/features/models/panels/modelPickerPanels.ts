// The pages of a model picker: the main page, and those that its rows open.
import type { TextKey } from '@/i18n'
import type { ModelPickerState, PickerOption } from '../picker/useModelPicker'

export type ModelPickerPanelId = 'main' | 'effort' | 'agents' | 'permissions' | 'accounts' | 'more'
export type ModelPickerSubPanelId = Exclude<ModelPickerPanelId, 'main'>

export const PICKER_PANEL_TITLES: Readonly<Record<ModelPickerPanelId, TextKey>> = {
  main: 'Choose model',
  effort: 'How hard to think',
  agents: 'Agent',
  permissions: 'Permissions',
  accounts: 'Account',
  more: 'More',
}

type PickerWithOptions = Pick<ModelPickerState, 'options'>

export function findEffortOption({ options }: PickerWithOptions): PickerOption | undefined {
  return options.find(({ control }) => control === 'slider')
}

/** Returns the settings for the "more" page. They have no row of their own on the main page. */
export function optionsInMorePanel({ options }: PickerWithOptions): PickerOption[] {
  return options.filter(({ id, control }) => control !== 'slider' && id !== 'access')
}

/** Returns the main page if the open page no longer has any content. */
export function availablePanelOrMain(
  openPanel: ModelPickerPanelId,
  picker: ModelPickerState,
): ModelPickerPanelId {
  const isAvailable: Record<ModelPickerPanelId, boolean> = {
    main: true,
    effort: findEffortOption(picker) !== undefined,
    agents: true,
    permissions: picker.access !== undefined,
    accounts: picker.providerAccounts.length > 0,
    more: optionsInMorePanel(picker).length > 0,
  }
  return isAvailable[openPanel] ? openPanel : 'main'
}
