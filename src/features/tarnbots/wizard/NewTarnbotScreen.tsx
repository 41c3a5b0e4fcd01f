// Wizard to create a Tarnbot. Explains what a Tarnbot is, asks for its name, purpose and model, and creates it.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useCallback, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { TarnbotMascot } from '@/features/roster/faces/TarnbotMascot'
import { PAGE_FOOTER_HEIGHT, PageFooter } from '@/features/shell/frame/PageFooter'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { t as translateNow, useT } from '@/i18n'
import { DEFAULT_FACE } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/tarnbotTemplates'
import { confirmDiscard, useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { HeaderBlur } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { tarnbotCreated } from '../tarnbotCreationNotifier'
import { CreateTarnbotStep } from './CreateTarnbotStep'
import { MeetTarnbotStep, TarnbotTeamExamplesStep, TarnbotWorkExampleStep } from './TarnbotIntroSteps'
import { TarnbotModelStep, TarnbotNameStep, TarnbotPurposeStep } from './TarnbotQuestionSteps'
import { areInstructionsValid, isTarnbotNameValid, type TarnbotDraft, useTarnbotDraft } from './tarnbotDraft'
import {
  FIRST_QUESTION_STEP_INDEX,
  mascotMoodForStep,
  type TarnbotWizardStep,
  WIZARD_STEPS,
} from './tarnbotWizardSteps'
import { useTarnbotCreation } from './useTarnbotCreation'

/**
 * The cast tells the compiler that there is a first template. The list must not be empty, because
 * this one stands in when the route names no template or an unknown one.
 */
const [DEFAULT_TEMPLATE] = TARNBOT_TEMPLATES as [TarnbotTemplate]
/**
 * Reaching this index starts the creation, so the step "create" has to stay at the end of
 * `WIZARD_STEPS`.
 */
const LAST_STEP_INDEX = WIZARD_STEPS.length - 1
const STEPS_WITH_PINWHEEL: ReadonlySet<TarnbotWizardStep> = new Set<TarnbotWizardStep>([
  'meet',
  'work',
  'create',
])

/**
 * Builds the draft that the wizard shows before anything is entered. The instructions are stored
 * translated, because `applyTarnbotTemplate` compares them with the translated text of the
 * template to find out whether the user has edited them. With the intro, the Tarnbot starts with
 * the default face; without it, the template's face is used from the start.
 */
function createInitialDraft(templateId: string | undefined, skipsIntro: boolean): TarnbotDraft {
  const template = TARNBOT_TEMPLATES.find(({ id }) => id === templateId) ?? DEFAULT_TEMPLATE
  return {
    template,
    name: translateNow('Little Tarn'),
    face: skipsIntro ? template.face : DEFAULT_FACE,
    color: null,
    instructions: translateNow(template.instructions),
  }
}

/**
 * Owns the step index and connects the hooks. The question steps get the whole draft and hand back
 * a whole new one through `setDraft`, and `useTarnbotCreation` works with that same draft once the
 * user leaves the last question. The header, the footer, the mascot and the back handling are all
 * derived from the current step and the state of the creation.
 */
export function NewTarnbotScreen() {
  const t = useT()
  const { sheet } = useColors()
  // The content scrolls beneath the header, so its height is added to the top padding further
  // down. Without a surrounding header, the height counts as 0.
  const headerHeight = use(HeaderHeightContext) ?? 0
  const { templateId, skipIntro } = useRouteParams<{ templateId?: string; skipIntro?: string }>()
  // Route parameters arrive as text. Only "1" and "true" skip the intro; a missing parameter or
  // "0" shows it.
  const skipsIntro = skipIntro === '1' || skipIntro === 'true'
  const [stepIndex, setStepIndex] = useState(skipsIntro ? FIRST_QUESTION_STEP_INDEX : 0)
  // Built once per mounted screen. `useTarnbotDraft` returns this very object as long as nothing
  // is stored, and `hasChanges` depends on that because it compares identities.
  const [initialDraft] = useState(() => createInitialDraft(templateId, skipsIntro))
  const { draft, setDraft, clearDraft, restoreDraft } = useTarnbotDraft(initialDraft, templateId)
  // Kept here and not in the step "work", because the mood of the mascot depends on it too.
  const [revealedRowCount, setRevealedRowCount] = useState(0)
  // Must stay the same function between renders, because the effect in `TarnbotWorkExampleStep`
  // depends on it. With a new function each time, the first tick would set 1, the render would
  // restart the effect, and the count would go back to 0 and never get past the first row.
  const reveal = useCallback((rows: number) => setRevealedRowCount(rows), [])
  // The models that the user can choose from. If they can't be loaded, the new Tarnbot gets the computer's default
  // model.
  const { data: catalog } = useRemote('models.list', { projectId: '' })
  // Gets the two callbacks along with the draft, so that the creation can drop the stored draft or
  // bring it back even when this screen is already closed.
  const creation = useTarnbotCreation(draft, clearDraft, restoreDraft)

  // The fallback covers an index outside the list, which the type of the lookup allows for.
  const step = WIZARD_STEPS[stepIndex] ?? 'meet'
  // Doesn't check the range. Callers have to pass a valid index, which is why going back is
  // guarded by `stepIndex > 0` and going on is capped.
  const goTo = (next: number) => {
    haptics.selection()
    setStepIndex(next)
  }
  // Moves on and starts the creation on arrival at the last step. With seven steps, the last index
  // is 6: from 4 it only moves to 5, and from 5 it moves to 6 and calls `createTarnbot`. The check
  // uses `next` because `stepIndex` keeps its old value until the next render. If a Tarnbot
  // already exists, no second one is requested.
  const goToNextStep = () => {
    const next = Math.min(stepIndex + 1, LAST_STEP_INDEX)
    goTo(next)
    if (next === LAST_STEP_INDEX && !creation.tarnbotId) creation.createTarnbot()
  }
  // The steps "name" and "purpose" depend on what was entered. The others, including "model",
  // whose button starts the creation, wait only for a request that is still running.
  const canContinue =
    step === 'name'
      ? isTarnbotNameValid(draft)
      : step === 'purpose'
        ? areInstructionsValid(draft)
        : !creation.busy
  // Also true after success, since `failure` is null then too. From the start of the creation
  // until it fails, there is therefore no question about unsaved input and no intercepted back.
  const isCreating = step === 'create' && creation.failure === null
  // Compares objects, not contents: after the first `setDraft` the draft is a different object, so
  // typing a letter and deleting it again still counts as a change. So does a draft restored from
  // an earlier wizard.
  const hasChanges = draft !== initialDraft && !isCreating
  const close = async () => {
    if (await confirmDiscard(hasChanges)) leaveScreen()
  }
  useUnsavedInput(hasChanges)
  // Back goes one step back, and on the first step it closes the wizard after asking. On the first
  // step without changes nothing is intercepted. After a failed creation, back works again and
  // leads to the step before.
  useInterceptBack(!isCreating && (stepIndex > 0 || hasChanges), () =>
    stepIndex > 0 ? goTo(stepIndex - 1) : void close(),
  )
  // Only announces the new id through the notifier; opening the chat isn't done here.
  const openNewChat = () => {
    haptics.selection()
    if (creation.tarnbotId) tarnbotCreated(creation.tarnbotId)
  }
  // Make both sides of the footer equally wide, so that the dots between the buttons are centered. In the step "model",
  // the button's label needs more space.
  const sideStyle = { flexGrow: 1, flexBasis: step === 'model' ? 'auto' : 0 } as const
  const questionStepProps = { draft, onChange: setDraft }
  // The `Record` type makes the compiler demand an entry for every step. The entries are
  // functions, so that only the element of the current step is created.
  const stepRenderers: Readonly<Record<TarnbotWizardStep, () => React.ReactElement>> = {
    meet: () => <MeetTarnbotStep draft={draft} />,
    work: () => <TarnbotWorkExampleStep revealedRowCount={revealedRowCount} onReveal={reveal} />,
    team: () => <TarnbotTeamExamplesStep />,
    name: () => <TarnbotNameStep {...questionStepProps} />,
    purpose: () => <TarnbotPurposeStep {...questionStepProps} />,
    model: () => <TarnbotModelStep {...questionStepProps} catalog={catalog} />,
    // The draft keeps spaces around the name as typed, so they are removed for the greeting.
    // "Back" looks up the index of "model" by its name, so it still fits if steps are added before
    // it.
    create: () => (
      <CreateTarnbotStep
        creation={creation}
        name={draft.name.trim()}
        onStart={openNewChat}
        onBack={() => setStepIndex(WIZARD_STEPS.indexOf('model'))}
      />
    ),
  }
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: t('New Tarnbot'),
          headerTitleAlign: 'center',
          // Closes the wizard from whichever step is showing, unlike the intercepted back, which
          // goes through the steps one by one.
          headerLeft: () => <BackOrCloseButton onPress={() => void close()} />,
          headerRight: () =>
            stepIndex < FIRST_QUESTION_STEP_INDEX ? (
              <Pressable
                role="button"
                hitSlop={10}
                onPress={() => goTo(FIRST_QUESTION_STEP_INDEX)}
                style={({ pressed }) => pressed && PRESSED_STYLE}
              >
                <AppText tone="inkSecondary">{t('Skip intro')}</AppText>
              </Pressable>
            ) : null,
        }}
      />
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        bottomOffset={PAGE_FOOTER_HEIGHT}
        keyboardDismissMode="interactive"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          flexGrow: 1,
          alignItems: 'center',
          justifyContent: stepIndex < 2 ? 'center' : 'flex-start',
          gap: space.xxl,
          paddingTop: headerHeight + space.lg,
          paddingBottom: space.xxl,
        }}
      >
        <TarnbotMascot
          icon={draft.face}
          color={draft.color}
          mood={mascotMoodForStep(step, {
            revealedRowCount,
            creation: creation.tarnbotId ? 'done' : creation.failure === null ? 'running' : 'failed',
          })}
          size={step === 'meet' || step === 'create' ? 96 : 76}
          showPinwheel={STEPS_WITH_PINWHEEL.has(step)}
          cutout={sheet}
        />
        {stepRenderers[step]()}
      </KeyboardAvoidScroll>
      <HeaderBlur color={sheet} />
      {step !== 'create' && (
        <PageFooter
          style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', rowGap: space.md }}
        >
          <View style={[sideStyle, { alignItems: 'flex-start' }]}>
            {stepIndex > 0 && <PillButton tall label={t('Back')} onPress={() => goTo(stepIndex - 1)} />}
          </View>
          <StepDots stepIndex={stepIndex} />
          <View style={[sideStyle, { alignItems: 'flex-end' }]}>
            <PillButton
              // Each step has its own button, so that a quick second tap doesn't skip the next step.
              key={step}
              tall
              variant="strong"
              label={step === 'model' ? t('Create assistant') : t('Next')}
              disabled={!canContinue}
              onPress={goToNextStep}
            />
          </View>
        </PageFooter>
      )}
    </View>
  )
}

/**
 * Leaves out the last step, because the footer that holds the dots isn't shown there: seven steps
 * give six dots. The list is cut only at its end, so the position of a dot is also the index of
 * its step. The dots are decoration and hidden from screen readers.
 */
function StepDots({ stepIndex }: { stepIndex: number }) {
  const { ink, faint } = useColors()
  return (
    <View aria-hidden style={{ flexDirection: 'row', gap: space.sm }}>
      {WIZARD_STEPS.slice(0, -1).map((step, dot) => (
        <View
          key={step}
          style={{
            width: dot === stepIndex ? 16 : sizes.dot,
            height: sizes.dot,
            borderRadius: sizes.dot / 2,
            backgroundColor: dot === stepIndex ? ink : faint,
          }}
        />
      ))}
    </View>
  )
}
