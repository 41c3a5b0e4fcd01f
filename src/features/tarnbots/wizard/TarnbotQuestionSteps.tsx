// Steps of the wizard that ask for the name, purpose and model of a new Tarnbot.
import { useState } from 'react'
import { View } from 'react-native'
import { FacePicker } from '@/features/roster/faces/FacePicker'
import { useT } from '@/i18n'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { TARNBOT_INSTRUCTIONS_MAX, TARNBOT_NAME_MAX } from '@/tarn/tarnbots/agentConfigRequestInputs'
import { TARNBOT_TEMPLATES } from '@/tarn/tarnbots/tarnbotTemplates'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { FormField } from '@/ui/forms/FormField'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { space, typography, useColors } from '@/ui/theme/theme'
import { TEMPLATE_GOALS } from '../tarnbotTemplateSummaries'
import { applyTarnbotTemplate, type TarnbotDraft } from './tarnbotDraft'
import { WizardStepHeading } from './WizardStepHeading'

/**
 * `onChange` expects a complete draft, not just the changed fields, so the steps spread the
 * current draft before they override a field.
 */
interface QuestionStepProps {
  draft: TarnbotDraft
  onChange: (draft: TarnbotDraft) => void
}

/**
 * Edits the name, face and color. The name goes into the draft exactly as typed, including spaces
 * at the ends; `isTarnbotNameValid` trims it when the wizard decides whether the user can go on.
 * The field stops input at the same maximum that the check uses.
 */
export function TarnbotNameStep({ draft, onChange }: QuestionStepProps) {
  const t = useT()
  const { name, face, color } = draft
  return (
    <>
      <WizardStepHeading title={t('Give it a name')} />
      <AppTextInput
        value={name}
        onChangeText={typed => onChange({ ...draft, name: typed })}
        maxLength={TARNBOT_NAME_MAX}
        placeholder={t('Name your Tarnbot')}
        accessibilityLabel={t('Name')}
        returnKeyType="done"
        style={{
          ...typography.title,
          alignSelf: 'stretch',
          minHeight: 44,
          textAlign: 'center',
          outlineWidth: 0,
        }}
      />
      <View style={{ alignSelf: 'stretch' }}>
        <FacePicker
          face={face}
          color={color}
          onFace={next => onChange({ ...draft, face: next })}
          onColor={next => onChange({ ...draft, color: next })}
        />
      </View>
    </>
  )
}

/**
 * Combines the choice of a template with a free text. Both write to the same draft: a template
 * fills in its instructions, and the text field below lets the user change them.
 */
export function TarnbotPurposeStep({ draft, onChange }: QuestionStepProps) {
  const t = useT()
  const { accent, inkSecondary } = useColors()
  return (
    <>
      <WizardStepHeading title={t('What should it help you with most?')} />
      <View style={{ alignSelf: 'stretch' }}>
        <ChoiceCard radio label={t('What should it help you with most?')}>
          {TARNBOT_TEMPLATES.map(template => {
            // Each template needs an entry in `TEMPLATE_GOALS`. For an id without one, this
            // destructuring would throw and the step couldn't be shown.
            const { icon, summary } = TEMPLATE_GOALS[template.id]
            const checked = template.id === draft.template.id
            return (
              <RadioRow
                key={template.id}
                label={t(template.name)}
                detail={t(summary)}
                detailLines={3}
                checked={checked}
                icon={<Icon name={icon} color={checked ? accent : inkSecondary} />}
                onPress={() => {
                  haptics.selection()
                  // Goes through `applyTarnbotTemplate` instead of just setting `template`, so
                  // that untouched instructions change along with it and edited ones stay. Emptied
                  // instructions count as edited: the field stays empty, and
                  // `instructionsOrTemplateDefault` later supplies the text of the newly chosen
                  // template.
                  onChange(applyTarnbotTemplate(draft, template))
                }}
              />
            )
          })}
        </ChoiceCard>
      </View>
      <View style={{ alignSelf: 'stretch' }}>
        <FormField
          prose
          lines={4}
          title={t('Instructions (optional)')}
          label={t('What it should be like')}
          placeholder={t('Who it is, and how it should help')}
          value={draft.instructions}
          onChangeText={typed => onChange({ ...draft, instructions: typed })}
          maxLength={TARNBOT_INSTRUCTIONS_MAX}
        />
      </View>
    </>
  )
}

/**
 * The catalog can also stay null because loading failed. The user can still go on then, because
 * the draft doesn't need a model.
 */
interface TarnbotModelStepProps extends QuestionStepProps {
  /** Null until the models have loaded. */
  catalog: ModelCatalog | null
}

/**
 * Shows the current model in one row that opens a sheet with the whole list. Models are identified
 * by `id` and `harness` together, here as well as in the list's keys and check marks, because two
 * harnesses can use the same id.
 */
export function TarnbotModelStep({ draft, onChange, catalog }: TarnbotModelStepProps) {
  const t = useT()
  const { content } = useColors()
  const [open, setOpen] = useState(false)
  // Until the user chooses a model, show the computer's default. It isn't stored in `draft`.
  const defaultModel = catalog?.models.find(
    ({ id, harness }) => id === catalog.current.model && harness === catalog.current.harness,
  )
  // A model in the draft wins and can be shown even before the catalog has loaded, for instance
  // after a draft was restored. With neither, the row says "Loading…" while there is no catalog,
  // and "Choose a model" if the catalog has no entry for its own default. The row reacts to
  // presses only once there is a catalog to choose from.
  const shownModel = draft.model ?? defaultModel
  return (
    <>
      <WizardStepHeading
        title={t('Choose the model it thinks with')}
        subtitle={t('It runs on your computer with this model. You can change it later.')}
      />
      <View style={{ alignSelf: 'stretch' }}>
        <ChoiceCard>
          <SettingsRow
            icon={shownModel ? <ProviderLogo harness={shownModel.harness} size={18} /> : 'sparkle'}
            label={shownModel?.name ?? (catalog ? t('Choose a model') : t('Loading…'))}
            onPress={
              catalog
                ? () => {
                    haptics.selection()
                    setOpen(true)
                  }
                : undefined
            }
          />
        </ChoiceCard>
      </View>
      <BottomSheet
        open={open}
        onClose={() => setOpen(false)}
        title={t('Model')}
        maxHeight="72%"
        headerLeft={<BackOrCloseButton onPress={() => setOpen(false)} />}
        testID="new-tarnbot-model-sheet"
      >
        <ScrollView style={{ flexGrow: 0 }} contentContainerStyle={{ padding: space.xl }}>
          <ChoiceCard radio label={t('Model')}>
            {(catalog?.models ?? []).map(({ id, harness, name }) => (
              <RadioRow
                key={`${harness}\n${id}`}
                label={name}
                icon={<ProviderLogo harness={harness} size={18} color={content} />}
                checked={id === shownModel?.id && harness === shownModel.harness}
                onPress={() => {
                  haptics.selection()
                  // Copies only the three fields that the draft stores, and leaves out others such
                  // as the settings of the model. Choosing the model that is already shown as the
                  // default also stores it, so the draft then names it explicitly and no longer
                  // follows the computer's default.
                  onChange({ ...draft, model: { id, harness, name } })
                  setOpen(false)
                }}
              />
            ))}
          </ChoiceCard>
        </ScrollView>
      </BottomSheet>
    </>
  )
}
